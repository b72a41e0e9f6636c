#!/usr/bin/env bash
# Installs what is missing, builds the launcher and starts it. Words after it go to the launcher.
# With --sample as the first word, the launcher runs in an empty folder, beside services of its own; with --sample
# --filled, in one with instances that have some of everything.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)
source "$root/cmake/setup.sh"

program=src/tarnwick-launcher
if [ "${1:-}" = --sample ]; then
    shift
    program=tests/sample/sample
fi
install_missing "${build_packages[@]}" "${run_packages[@]}"
build release "$(basename "$program")"
exec "$root/build/release/$program" "$@"
