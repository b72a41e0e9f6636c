#!/usr/bin/env bash
# Installs missing packages, builds the launcher and starts it with the given arguments. With --sample as the first
# argument, the launcher starts with an empty data folder and local stand-ins for all services; with --sample --filled,
# the folder contains examples of everything.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)
source "$root/cmake/setup.sh"

program=src/tarnwick-launcher
if [ "${1:-}" = --sample ]; then
    shift
    program=tests/sample/sample
fi
install_all
build release "$(basename "$program")"
exec "$root/build/release/$program" "$@"
