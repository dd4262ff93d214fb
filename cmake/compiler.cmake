set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release)
endif()
# The kernels say themselves what is unrolled and vectorised; -O3 only adds size and build time.
string(REPLACE -O3 -O2 CMAKE_CXX_FLAGS_RELEASE "${CMAKE_CXX_FLAGS_RELEASE}")

# Every product and every sum is rounded on its own, in the order written.
add_compile_options(-mssse3 -ffp-contract=off -fno-math-errno -Wall -Wextra -Wshadow)

# A short loop can lose a third of its speed by where it lies in a cache line. This keeps that from
# depending on the size of unrelated code.
add_compile_options(-falign-functions=64)

# -Wmissing-declarations: an entry that no public header declares would silently stay hidden.
set(library_options -fno-exceptions -fno-rtti -Wmissing-declarations)
