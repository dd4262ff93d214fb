# The start of a check that works as a user would: installs the library into a temporary folder and goes
# there. The check's arguments are the source folder and the build folder.
set -euo pipefail
source=$1 build=$2
work=$(mktemp -d)
trap 'rm -r "$work"' EXIT
cd "$work"

# As a component, since the list of all installed files is the user's own: root may have written it.
cmake --install "$build" --prefix prefix --component Unspecified >/dev/null
PKG_CONFIG_PATH=$(dirname "$(find "$work" -name vtr.pc)")
export PKG_CONFIG_PATH

# compile SOURCE PROGRAM
compile() {
    cc -std=c99 -pedantic -O2 -Wall -Wextra -Werror "$1" -o "$2" $(pkg-config --cflags --libs vtr) -lm \
        -Wl,-rpath,"$(pkg-config --variable=libdir vtr)"
}
