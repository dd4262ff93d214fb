// Measures the stack that a call takes. The library promises at most 32 KiB.
#pragma once

#include <gtest/gtest.h>
#include <pthread.h>

#include <algorithm>
#include <functional>
#include <vector>

namespace vtr::test {

// Under a sanitizer a measurement says nothing about the library.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
inline constexpr bool frames_are_inflated = true;
#else
inline constexpr bool frames_are_inflated = false;
#endif

// Runs the call on a painted stack, and answers how many bytes of it were touched.
inline size_t stack_used_by(const std::function<void()>& call) {
    constexpr char paint = 0x5a;
    std::vector<char> stack(1 << 20, paint);
    const auto run = [](void* argument) -> void* {
        (*static_cast<std::function<void()>*>(argument))();
        return __builtin_frame_address(0);
    };
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstack(&attributes, stack.data(), stack.size());
    pthread_t thread;
    void* top = nullptr;
    EXPECT_EQ(pthread_create(&thread, &attributes, run, const_cast<std::function<void()>*>(&call)), 0);
    pthread_join(thread, &top);
    pthread_attr_destroy(&attributes);
    return static_cast<char*>(top) - &*std::ranges::find_if(stack, [](char byte) { return byte != paint; });
}

}  // namespace vtr::test
