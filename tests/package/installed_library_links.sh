#!/usr/bin/env bash
# The README's example builds against an installed library, through pkg-config and through CMake.
. "$(dirname "$0")/installed.sh"

sed -n '/^```c$/,/^```$/{/```/!p;/^```$/q}' "$source/README.md" >example.c
compile example.c example
[[ $(./example) == "19 22 / 43 50" ]]

cat >CMakeLists.txt <<'END'
cmake_minimum_required(VERSION 3.25)
project(example C)
find_package(vtr REQUIRED)
add_executable(example example.c)
target_link_libraries(example vtr::vtr)
END
cmake -G Ninja -B with_cmake -DCMAKE_PREFIX_PATH="$work/prefix" >/dev/null
cmake --build with_cmake >/dev/null
[[ $(with_cmake/example) == "19 22 / 43 50" ]]
