#include "service/allocator.hpp"

#include <dlfcn.h>

#include <atomic>
#include <cstdlib>

#include "common/basics.hpp"

namespace vtr {
namespace {

// The allocator library exports variables that hold the addresses of its functions.
template <class Function>
bool read_hook(void* library, const char* name, Function& hook) {
    const auto* variable = static_cast<const Function*>(dlsym(library, name));
    hook = variable ? *variable : nullptr;
    return hook != nullptr;
}

AllocatorHooks find_hooks() {
    if (void* library = dlopen("libumalloc.so", RTLD_NOW)) {
        AllocatorHooks hooks;
        if (read_hook(library, "u_malloc_dll", hooks.malloc) &&
            read_hook(library, "u_calloc_dll", hooks.calloc) &&
            read_hook(library, "u_realloc_dll", hooks.realloc) &&
            read_hook(library, "u_free_dll", hooks.free)) {
            return hooks;
        }
        dlclose(library);
    }
    dlerror();  // a missing library is no error, and must not look like one of the program's own
    return {std::malloc, std::calloc, std::realloc, std::free};
}

constinit std::atomic<const AllocatorHooks*> published_hooks = nullptr;

// Nothing may be held during the search: it waits for the loader, and a thread that has the loader may be
// running the constructor of a plug-in that allocates. So several threads may search; the first result
// counts.
[[gnu::cold]] const AllocatorHooks& find_and_publish_hooks() {
    const AllocatorHooks found = find_hooks();
    static const AllocatorHooks first_found = found;
    published_hooks = &first_found;
    return first_found;
}

}  // namespace

const AllocatorHooks& serv_load_allocator_hooks() {
    const AllocatorHooks* hooks = published_hooks;
    return hooks ? *hooks : find_and_publish_hooks();
}

// The raw pointer is kept in the 8 bytes before the block.
void* serv_malloc_aligned32(size_t bytes) {
    constexpr size_t alignment = 32;
    size_t total;
    if (bytes == 0 || __builtin_add_overflow(bytes, sizeof(void*) + alignment - 1, &total)) return nullptr;
    auto* raw = static_cast<void**>(serv_load_allocator_hooks().malloc(total));
    if (!raw) return nullptr;
    void** block = align_up(raw + 1, alignment);
    block[-1] = raw;
    return block;
}

void serv_free_aligned32(void* block) {
    if (block) serv_load_allocator_hooks().free(static_cast<void**>(block)[-1]);
}

}  // namespace vtr
