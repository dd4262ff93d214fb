#!/usr/bin/env bash
# Every public header is C99 on its own, and together they declare exactly what the libraries export.
# A search of the headers finds every name but those of the coded sparse kernels.
set -euo pipefail
source=$1 build=$2
flags=(-std=c99 -pedantic -Wall -Wextra -Werror -I"$source/include" -x c)
mapfile -t headers < <(find "$source/include" -name '*.h')
for header in "${headers[@]}"; do cc "${flags[@]}" -fsyntax-only "$header"; done

exported_names() {
    nm -D --defined-only --format=just-symbols "$build"/libvtr_{ks,core}.so | grep -E '^\w+$' | sort -u
}

declarations=$(mktemp)
trap 'rm "$declarations"' EXIT
printf '#include "%s"\n' "${headers[@]}" | cc "${flags[@]}" -fsyntax-only -aux-info "$declarations" -
diff <(grep -oP '\b(vtr|dll)_\w+(?= \((?!\*)|;)' "$declarations" | sort -u) <(exported_names)

coded_name='^vtr_spblas_(lp64_)?[sdcz](csr|coo|dia|bsr)[01]\w{5}__\w+out_(par|seq)$'
not_found=$(comm -23 <(exported_names | grep -vE "$coded_name") <(grep -ohE '\w+' "${headers[@]}" | sort -u))
if [[ $not_found ]]; then
    echo "These names stand in no header letter for letter:" $not_found
    exit 1
fi
