#!/usr/bin/env bash
# Builds Trestlewood and starts it; arguments go to the program.
set -euo pipefail
cd "$(dirname "$0")"
./install.sh
cmake --preset release >/dev/null
cmake --build build/release
exec build/release/trestlewood "$@"
