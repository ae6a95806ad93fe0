#!/usr/bin/env bash
# Installs what the build needs on Debian 12 and 13; does nothing when all of it is there.
set -euo pipefail
packages=(g++ cmake ninja-build pkg-config mold qt6-base-dev libgl-dev libsqlite3-dev libsodium-dev
          libquazip1-qt6-dev libgtest-dev fonts-dejavu-core fonts-liberation)
missing=()
for package in "${packages[@]}"; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'install ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0
echo "Installing ${missing[*]}"
sudo=
[ "$(id -u)" -eq 0 ] || sudo=sudo
$sudo apt-get update -qq
$sudo env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
