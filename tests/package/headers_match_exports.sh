#!/usr/bin/env bash
# Every public header is C99 on its own, and together they declare exactly what the libraries export.
set -euo pipefail
source=$1 build=$2
flags=(-std=c99 -pedantic -Wall -Wextra -Werror -I"$source/include" -x c)
mapfile -t headers < <(find "$source/include" -name '*.h')
for header in "${headers[@]}"; do cc "${flags[@]}" -fsyntax-only "$header"; done

declarations=$(mktemp)
trap 'rm "$declarations"' EXIT
printf '#include "%s"\n' "${headers[@]}" | cc "${flags[@]}" -fsyntax-only -aux-info "$declarations" -
diff <(grep -oP '\b(vtr|dll)_\w+(?= \((?!\*)|;)' "$declarations" | sort -u) \
    <(nm -D --defined-only --format=just-symbols "$build"/libvtr_{ks,core}.so | grep -E '^\w+$' | sort -u)
