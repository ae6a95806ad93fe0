#!/usr/bin/env bash
# Makes the package that installs Trestlewood on computers without a compiler.
set -euo pipefail
cd "$(dirname "$0")"
./install.sh dpkg-dev file
umask 022 # whoever makes it, all may start the program
cmake --preset release >/dev/null
cmake --build build/release --target package
