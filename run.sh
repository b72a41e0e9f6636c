#!/usr/bin/env bash
# Installs what is missing, builds the launcher and starts it. Words after it go to the launcher.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)
source "$root/cmake/setup.sh"

install_missing "${build_packages[@]}" "${run_packages[@]}"
build release
exec "$root/build/release/src/tarnwick-launcher" "$@"
