# shellcheck shell=bash disable=SC2034,SC2154,SC2155
# What ./play, ./test and the checks share: packages, the build, a display. They source it and name
# the top folder in $house.

say() { printf '%s\n' "$*" >&2; }

stop() {
    say "$*"
    exit 1
}

# Installs those of the named Debian packages that are missing.
packages_install() {
    local missing=() package
    for package; do
        dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null | grep -qx installed ||
            missing+=("$package")
    done
    [ ${#missing[@]} -gt 0 ] || return 0

    local install="apt-get install -y --no-install-recommends ${missing[*]}"
    local root=()
    if [ "$(id -u)" != 0 ]; then
        # sudo may ask for a password where somebody can answer.
        { command -v sudo && { sudo -n true || [ -t 0 ]; }; } >/dev/null 2>&1 ||
            stop "Some packages are missing. Run this once as root, then try again:
  apt-get update && $install"
        root=(sudo)
    fi
    say "Installing ${missing[*]}"
    "${root[@]}" apt-get update -q >&2
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive $install >&2
}

packages_for_building() {
    packages_install g++ cmake ninja-build libsdl2-dev libcurl4-openssl-dev libssl-dev \
        libboost-dev libfmt-dev libgtest-dev ca-certificates
    command -v npm >/dev/null || packages_install npm
}

# A Vulkan driver: the graphics card's, or one that draws on the processor.
packages_for_drawing() {
    local card=(/dev/dri/renderD*)
    if [ ! -e "${card[0]}" ]; then
        packages_install libvulkan1 chromium-common
        export VK_ICD_FILENAMES=${VK_ICD_FILENAMES:-/usr/lib/chromium/vk_swiftshader_icd.json}
    elif ! ls /usr/share/vulkan/icd.d/*.json /etc/vulkan/icd.d/*.json >/dev/null 2>&1; then
        packages_install libvulkan1 mesa-vulkan-drivers
    fi
}

# False also when the house has been moved or copied since: the folder would build the old one.
is_configured() {
    [ -f "$1/build.ninja" ] || return
    # By the folder, not by its name: CMake keeps the one with links that the shell came through.
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$1/CMakeCache.txt")" -ef "$house" ]
}

# Builds the named targets, or everything.
build() {
    local folder=$house/build/release
    is_configured "$folder" || cmake --fresh -S "$house" -B "$folder" -G Ninja >&2
    cmake --build "$folder" ${1:+--target "$@"} >&2
}

# Starts a display that nobody sees and names it in DISPLAY. Its picture is kept in $screen.
display_start() {
    packages_install xvfb
    local folder
    folder=$(mktemp -d)
    # In a session of its own: Ctrl+C is meant for the game, which needs the display to end well.
    setsid Xvfb -displayfd 3 -screen 0 1600x900x24 -nolisten tcp -noreset -fbdir "$folder" \
        3>"$folder/number" 2>"$folder/errors" &
    display=$!
    trap 'kill $display; rm -rf "'"$folder"'"' EXIT
    until [ -s "$folder/number" ]; do
        kill -0 $display 2>/dev/null || stop "No virtual display: $(cat "$folder/errors")"
        sleep 0.1
    done
    export DISPLAY=:$(cat "$folder/number")
    [ -d "${XDG_RUNTIME_DIR:-}" ] || export XDG_RUNTIME_DIR=$folder
    screen=$folder/Xvfb_screen0
}
