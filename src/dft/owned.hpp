// A plan is built aside and attached to its node when it is complete. Until then it lives in one of these, so
// that a failure on the way leaves nothing behind.
#pragma once

#include <vtr/service.h>

#include <memory>
#include <new>

#include "common/basics.hpp"

namespace vtr::dft {

// For the blocks of vtr_serv_vtr_malloc.
struct FreeBlock {
    template <class T>
    void operator()(T* object) const {
        object->~T();
        vtr_serv_vtr_free(object);
    }
};
template <class T>
using Owned = std::unique_ptr<T, FreeBlock>;

// `count` uninitialised values; null when memory is short or the count is below 1.
template <class T>
Owned<T> allocate_array(Index count) {
    size_t bytes;
    if (count < 1 || __builtin_mul_overflow(count, sizeof(T), &bytes)) return nullptr;
    return Owned<T>(static_cast<T*>(vtr_serv_vtr_malloc(bytes, 64)));
}

// A T{}; null when memory is short.
template <class T>
Owned<T> allocate_object() {
    void* memory = vtr_serv_vtr_malloc(sizeof(T), 64);
    return Owned<T>(memory ? new (memory) T{} : nullptr);
}

// Ends an object that was attached to a node as a `void*`.
template <class T>
void free_object(void* object) {
    if (object) FreeBlock{}(static_cast<T*>(object));
}

}  // namespace vtr::dft
