#!/usr/bin/env bash
# Builds Trestlewood and starts it; arguments go to the program.
set -euo pipefail
cd "$(dirname "$0")"
if [ "${SUDO_USER:-root}" != root ] && [ ! -e ~/.local/share/Trestlewood ]; then
    echo "Please start ./run.sh without sudo.  Otherwise your books are kept in the folder of root.
When it has something to install, it asks for the password itself." >&2
    exit 1
fi
./install.sh
cmake --preset release >/dev/null
cmake --build build/release
exec build/release/trestlewood "$@"
