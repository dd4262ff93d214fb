#!/usr/bin/env bash
# Every C program in examples/ builds against an installed library, and finds its own result right.
. "$(dirname "$0")/installed.sh"

for example in "$source"/examples/*.c; do
    echo "== $(basename "$example")"
    compile "$example" example
    ./example
done
