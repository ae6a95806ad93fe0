#!/usr/bin/env bash
# Tests the books in an office's shared folder, with two computers on it, and its printer: run.sh [smb] [nfs] [printer], all
# of them without arguments.
# Each kind of share runs in a small Linux machine of its own (user-mode Linux), which only reads this computer's files.
#   GTEST_FILTER='*FirstTime*:*Restored*'   runs some of the tests; the first one makes the books
#   OFFICE_PROGRAMS=build/dev               takes the programs of another build, without sanitizers
set -euo pipefail
here=$(dirname "$(realpath "$0")") kinds=${*:-smb nfs printer}
cd "$here/../.."
if [ "$(id -u)" -ne 0 ]; then
    echo "These tests start servers, so they must be run as root." >&2
    exit 1
fi
./install.sh
tools=(user-mode-linux samba cifs-utils nfs-kernel-server kmod iproute2 cups poppler-utils)
if ! dpkg-query -W "${tools[@]}" >/dev/null 2>&1; then
    echo "Installing ${tools[*]}"
    apt-get update -qq
    DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${tools[@]}" >/dev/null
fi
modules=$(echo /usr/lib/uml/modules/*)
if [ ! -e "/lib/modules/$(basename "$modules")" ]; then
    mkdir -p /lib/modules
    ln -s "$modules" /lib/modules
    depmod "$(basename "$modules")"
fi
if [ -z "${OFFICE_PROGRAMS:-}" ]; then
    cmake --preset release >/dev/null
    cmake --build build/release --target trestlewood program officetests printertests
fi
programs=$(realpath "${OFFICE_PROGRAMS:-build/release}")

results=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; wait; rm -rf "$results"' EXIT
chmod 755 "$results"
for kind in $kinds; do
    mkdir "$results/$kind"
    touch "$results/$kind/log"
    if [ "$kind" = printer ]; then
        (cd "$results/$kind" && timeout 120 "$here/printer.sh" "$programs/printertests" >log 2>&1 && touch passed; touch ended) &
        continue
    fi
    nice -n -10 timeout -k 5 1800 linux.uml mem=1G root=/dev/root rootfstype=hostfs rootflags=/ ro quiet \
        pty.legacy_count=0 con=null con0=fd:0,fd:1 init="$here/machine.sh" KIND="$kind" \
        RESULTS="$results/$kind" PROGRAMS="$programs" GTEST_FILTER="${GTEST_FILTER:-*}" \
        </dev/null >"$results/$kind/kernel" 2>&1 &
done
wait

passed=0 failed=0
for kind in $kinds; do
    echo "== $kind"
    cd "$results/$kind"
    cat log
    good=$(grep -c '^\[       OK' log || true) bad=$(grep -c '^\[  FAILED  \].* ms)$' log || true)
    if [ ! -e ended ]; then
        tail -n 20 kernel
        echo "The machine with the $kind share has not come to its end."
    fi
    [ -e passed ] || [ "$bad" -gt 0 ] || bad=1
    passed=$((passed + good)) failed=$((failed + bad))
done
echo "$passed passed, $failed failed"
[ "$failed" -eq 0 ] && [ "$passed" -gt 0 ]
