#!/usr/bin/env bash
# Installs what is missing, builds the launcher and starts it. Words after it go to the launcher.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)
source "$root/cmake/setup.sh"

install_missing "${build_packages[@]}" fonts-dejavu-core qt6-image-formats-plugins qt6-translations-l10n xdg-utils pciutils
build release
exec "$root/build/release/src/tarnwick-launcher" "$@"
