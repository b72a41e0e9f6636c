# Shared by run.sh and test.sh: installs missing packages and builds. Needs $root, the project's folder.

say() { printf '\033[1m==> %s\033[0m\n' "$*" >&2; }
die() { printf 'Error: %s\n' "$*" >&2; exit 1; }

build_packages=(g++ cmake ninja-build pkg-config ccache mold default-jdk-headless
    qt6-base-dev qt6-base-dev-tools qt6-declarative-dev qt6-networkauth-dev qt6-svg-dev
    libgl1-mesa-dev libssl-dev zlib1g-dev libarchive-dev libqrencode-dev libsecret-1-dev
    libcmark-gfm-dev libcmark-gfm-extensions-dev libtomlplusplus-dev libqt6opengl6-dev)
# Libraries that the launcher loads and programs that it calls at run time.
run_packages=(fonts-dejavu-core qt6-image-formats-plugins qt6-translations-l10n qt6-wayland
    qt6-webview-plugins qml6-module-qtwebview qml6-module-qtquick qml6-module-qtquick-window qml6-module-qtqml
    qml6-module-qtqml-workerscript
    qml6-module-qtwebengine-controlsdelegates qml6-module-qtquick-controls qml6-module-qtquick-templates
    qml6-module-qtquick-layouts qml6-module-qtquick-dialogs qml6-module-qt-labs-folderlistmodel
    desktop-file-utils xdg-utils pciutils)

# install_missing <packages>...
install_missing() {
    if ! command -v apt-get >/dev/null; then
        say "This is no Debian system: make sure that these are installed: $*"
        return
    fi
    local installed missing=() package
    installed=$(dpkg-query -W -f '${db:Status-Status} ${Package}\n' "$@" 2>/dev/null | sed -n 's/^installed //p') || true
    for package in "$@"; do
        grep -qxF "$package" <<<"$installed" || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return

    local as_root=()
    if [ "$(id -u)" -ne 0 ]; then
        command -v sudo >/dev/null || die "please install these packages as root: ${missing[*]}"
        as_root=(sudo)
    fi
    say "Installing ${missing[*]}"
    "${as_root[@]}" apt-get update -q || die "the package lists could not be fetched"
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -q --no-install-recommends "${missing[@]}" || die "could not install: ${missing[*]}"
}

# install_all [<packages>...]: installs the packages above, and the given ones
install_all() {
    install_missing "${build_packages[@]}" "${run_packages[@]}" "$@"
    # Only some releases of Debian have Qt's plugins for SVG in a package of their own.
    if apt-cache show qt6-svg-plugins &>/dev/null; then
        install_missing qt6-svg-plugins
    fi
}

# build <preset> [<targets>...]
build() {
    say "Building ($1)"
    (cd "$root" && cmake --preset "$1" --log-level=NOTICE) >&2 || die "the build could not be set up"
    (cd "$root" && cmake --build --preset "$1" ${2:+--target "${@:2}"}) >&2 || die "the build failed"
}
