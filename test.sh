#!/usr/bin/env bash
# Installs missing packages, builds everything and runs all tests. Passes its arguments to ctest.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)
source "$root/cmake/setup.sh"

install_all dbus-daemon gnome-keyring default-jre xvfb xauth
build ci
say "Testing"
cd "$root"
exec ctest --preset ci --parallel "$(nproc)" "$@"
