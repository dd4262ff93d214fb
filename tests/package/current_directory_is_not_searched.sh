#!/usr/bin/env bash
# The library of a build folder looks for the allocator library, but must not take one from the directory in
# which a program happens to run.
set -euo pipefail
source=$1 build=$2
work=$(mktemp -d)
trap 'rm -r "$work"' EXIT
cd "$work"

cc -shared -fPIC -x c -o libumalloc.so - <<'END'
#include <stdlib.h>
__attribute__((constructor)) static void intrude(void) { exit(1); }
END
cc -I"$source/include" -x c -o program - -L"$build" -lvtr_ks -Wl,-rpath,"$build" <<'END'
#include <vtr/service.h>
int main(void) { vtr_serv_vtr_free(vtr_serv_vtr_malloc(1, 64)); }
END
env -u LD_LIBRARY_PATH ./program
