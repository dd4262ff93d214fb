# The start of a check that works as a user would: installs the library into a temporary folder and goes
# there. The check's arguments are the source folder and the build folder.
set -euo pipefail
source=$1 build=$2
work=$(mktemp -d)
trap 'rm -r "$work"' EXIT
cd "$work"

# Installing a component leaves alone the list of installed files, which an uninstall needs and root may own.
cmake --install "$build" --prefix prefix --component Unspecified >/dev/null
PKG_CONFIG_PATH=$(dirname "$(find "$work" -name vtr.pc)")
export PKG_CONFIG_PATH

# compile SOURCE PROGRAM
compile() {
    cc -std=c99 -pedantic -O2 -Wall -Wextra -Werror "$1" -o "$2" $(pkg-config --cflags --libs vtr) -lm \
        -Wl,-rpath,"$(pkg-config --variable=libdir vtr)"
}
