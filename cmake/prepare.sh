# Sourced by run and test: installs what is missing, configures and builds.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

packages=(g++ cmake ninja-build ccache lld python3
  qtbase5-dev libqt5svg5-dev libqt5opengl5-dev libqt5charts5-dev libqt5datavisualization5-dev
  libboost1.81-dev libboost-filesystem1.81-dev libboost-regex1.81-dev libboost-thread1.81-dev libboost-date-time1.81-dev
  libopencv-dev libfftw3-dev libqglviewer-dev-qt5 libglew-dev libqcustomplot-dev libgtest-dev libbenchmark-dev
  xvfb libgl1-mesa-dri)

install_missing_packages() {
  local missing=() package
  for package in "${packages[@]}"; do
    dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null | grep -qx installed || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing: ${missing[*]}"
  local as_root=()
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  "${as_root[@]}" apt-get update
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}"
}

# Programs may be started from several terminals at once, and builds of the same files break each other.
build() ( # build <preset> [<target>...]; in a shell of its own, which frees the lock as it ends
  mkdir -p build
  exec {lock}>"build/.lock-$1"
  flock --nonblock "$lock" || { echo "Waiting for another build." && flock "$lock"; }
  # The list of packages changes rarely; asking for each takes longer than a build with nothing to do.
  local preset=$1 mark=build/.packages-$(sha256sum cmake/prepare.sh | cut -c1-16)
  shift
  if [ ! -e "$mark" ]; then
    install_missing_packages
    touch "$mark"
  fi
  [ -e "build/$preset/build.ninja" ] || cmake --preset "$preset"
  local targets=()
  [ $# -eq 0 ] || targets=(--target "$@")
  cmake --build "build/$preset" "${targets[@]}"
)
