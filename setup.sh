# Read by ./run and ./test: installs what Debian has and configures the build folder. Quick when nothing changed.
packages="g++ clang-22 libclang-rt-22-dev cmake ninja-build mold ccache pkg-config qt6-base-dev qt6-base-dev-tools qt6-charts-dev qt6-svg-dev libqt6svg6
  qt6-webengine-dev qt6-pdf-dev qt6-multimedia-dev qt6-declarative-dev qt6-l10n-tools qt6-tools-dev-tools libqt6sql6-sqlite libqt6sql6-psql libsane-dev libtiff-dev libgif-dev libhunspell-dev
  hunspell-sv hunspell-da hunspell-lv hunspell-en-gb xdg-utils libxslt1-dev poppler-utils
  libfreexl-dev python3-xlwt libpam0g-dev libpam-wrapper libpq-dev libssl-dev libxml2-dev zlib1g-dev postgresql sqlite3 libsqlite3-dev fonts-open-sans fonts-dejavu-core dbus xclip libglib2.0-bin
  pulseaudio pulseaudio-utils libpulse-dev cups-daemon cups-client libxcb1-dev libxcb-res0-dev xvfb openbox x11-apps xdotool"
missing=$(for p in $packages; do [ -e /var/lib/dpkg/info/$p.list ] || [ -e /var/lib/dpkg/info/$p:$(dpkg --print-architecture).list ] || echo $p; done)
if [ -n "$missing" ]; then
  as=; [ "$(id -u)" = 0 ] || as=sudo
  $as apt-get -o DPkg::Lock::Timeout=600 update -qq
  DEBIAN_FRONTEND=noninteractive $as apt-get -o DPkg::Lock::Timeout=600 install -y -qq --no-install-recommends $missing >/dev/null
fi
# Whoever shares a machine sets ZRK_JOBS: -l would react too late.
jobs=${ZRK_JOBS:-$(nproc)}

build() { # PRESET TARGET...
  preset=$1; shift
  if ! cmp -s CMakePresets.json build/$preset/presets; then      # a build folder keeps the compiler and options it began with
    rm -rf build/$preset
    out=$(cmake --preset $preset 2>&1) || { printf '%s\n' "$out"; return 1; }
    cp CMakePresets.json build/$preset/presets
  fi
  out=$(ninja -C build/$preset -j $jobs "$@" 2>&1) || { printf '%s\n' "$out" | tail -n 60; return 1; }
  printf '%s\n' "$out" | grep -E 'warning:|CMake (Warning|Error)' || true
}

# Settings, store and shared data stay in this work tree.
export XDG_DATA_HOME=$PWD/build/home/data XDG_CONFIG_HOME=$PWD/build/home/config
# The session bus would start the installed programs in place of those that are built here.
export XDG_DATA_DIRS=/usr/share
[ "$(id -u)" != 0 ] || export QTWEBENGINE_CHROMIUM_FLAGS=--no-sandbox
