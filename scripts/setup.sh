# Sourced by ./test, ./run and bench/run: the Debian packages that are missing, then build/<preset>.
# need PACKAGE...
need() {
  local missing=()
  for package in "$@"; do
    dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  [ ${#missing[@]} = 0 ] && return
  local as_root=()
  if [ "$(id -u)" != 0 ]; then
    if ! sudo -n true 2>/dev/null; then
      printf '%s\n' "Packages are missing. Please run these as root:" "  apt-get update" "  apt-get install ${missing[*]}" >&2
      exit 1
    fi
    as_root=(sudo -n)
  fi
  { "${as_root[@]}" apt-get update -qq && DEBIAN_FRONTEND=noninteractive "${as_root[@]}" apt-get install -y -qq "${missing[@]}"; } >&2 || exit 1
}

# build PRESET [TARGET...]
build() {
  local preset=$1
  shift
  need g++ cmake ninja-build libgtest-dev libgmock-dev
  # Ninja configures again by itself when it must, but not where the checkout was moved or renamed.
  local configured
  configured=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "build/$preset/CMakeCache.txt" 2>/dev/null) || true
  [ -f "build/$preset/build.ninja" ] && [ "$configured" -ef . ] || cmake --fresh --preset "$preset" >&2 || exit 1
  cmake --build --preset "$preset" ${1:+--target "$@"} >&2 || exit 1
}
