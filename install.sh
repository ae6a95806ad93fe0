#!/usr/bin/env bash
# Installs what the build needs on Debian 12 and 13, and the packages named; does nothing when all of it is there.
set -euo pipefail
packages=(g++ cmake ninja-build pkg-config mold qt6-base-dev libgl-dev libsqlite3-dev libsodium-dev
          libquazip1-qt6-dev libgtest-dev fonts-dejavu-core fonts-liberation "$@")
missing=()
for package in "${packages[@]}"; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'install ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0
echo "Installing ${missing[*]}"
# A package source that no longer answers holds up nothing: apt-get install tells what can't be had.
install="apt-get update -qq; DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends ${missing[*]} >/dev/null"
if [ "$(id -u)" -eq 0 ]; then
    sh -c "$install"
elif command -v sudo >/dev/null && [[ $(LC_ALL=C sudo -nv 2>&1) != *"may not run sudo"* ]]; then
    sudo sh -c "$install"
else # Debian gives nobody that right when root has a password
    echo "Please enter the password of root."
    su - -c "$install"
fi
