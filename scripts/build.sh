# Sourced by run, test and .ci/run: installs what is missing and builds one preset.
set -euo pipefail
cd "$(dirname "$(readlink -f "${BASH_SOURCE[0]}")")/.."
PATH=$PATH:/usr/sbin # where Debian keeps the servers that tests start

# install_packages LIST...
install_packages() {
  local missing
  missing=$(comm -23 <(sort -u "$@") \
    <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii  *//p' | sort -u))
  [ -n "$missing" ] || return 0
  local as_root=()
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  # shellcheck disable=SC2086
  "${as_root[@]}" scripts/install.sh $missing || {
    echo "These packages are missing, and couldn't be installed:" $missing >&2
    exit 1
  }
}

# build PRESET [TARGET...]
build() {
  local preset=$1
  shift
  local lists=(packages.txt)
  [ $# -gt 0 ] || lists+=(packages-tests.txt)
  install_packages "${lists[@]}"
  [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset"
  cmake --build --preset "$preset" ${*:+--target "$@"}
}
