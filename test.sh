#!/usr/bin/env bash
# Builds and runs all tests; arguments go to ctest.
set -euo pipefail
cd "$(dirname "$0")"
./install.sh
cmake --preset test >/dev/null
cmake --build build/test
exec ctest --test-dir build/test --output-on-failure --no-tests=error -j "$(nproc)" "$@"
