// A buffer from the memory service that lives for one scope. It may be missing: whoever asks for one
// tests it, and has a way that needs none or a status to report.
#pragma once

#include <vtr/core.h>
#include <vtr/service.h>

#include "common/basics.hpp"

namespace vtr {

template <class T>
class WorkBuffer {
public:
    static constexpr int alignment = 128;

    // `count` uninitialised elements; missing for a count below 1. With a tag, the routine's short
    // name, vtr_serv_check_ptr has its say on whether the buffer may be used.
    explicit WorkBuffer(Index count, const char* tag = nullptr) {
        size_t bytes;
        if (count > 0 && !__builtin_mul_overflow(count, sizeof(T), &bytes)) {
            data_ = static_cast<T*>(vtr_serv_allocate(bytes, alignment));
        }
        if (tag && vtr_serv_check_ptr(data_, tag)) vtr_serv_deallocate(std::exchange(data_, nullptr));
    }
    ~WorkBuffer() { vtr_serv_deallocate(data_); }

    WorkBuffer(const WorkBuffer&) = delete;
    WorkBuffer& operator=(const WorkBuffer&) = delete;

    explicit operator bool() const { return data_ != nullptr; }
    T* data() const { return data_; }
    T& operator[](Index i) const { return data_[i]; }

private:
    T* data_ = nullptr;
};

}  // namespace vtr
