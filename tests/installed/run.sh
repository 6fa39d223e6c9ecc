#!/bin/sh
# Installs the library and builds a C++ and a C program with nothing else. run.sh BUILD_FOLDER C++_COMPILER C_COMPILER [FLAG...]
set -eu
sources=$(dirname "$0") build=$1 cxx=$2 cc=$3
shift 3
prefix=$build/installed
rm -rf "$prefix/include"
cmake --install "$build" --prefix "$prefix" > "$build/installed.log"

# The device that they work with comes from outside, as a real one does.
run() {
  LD_PRELOAD=$build/libsimulatedDevice.so ASAN_OPTIONS=verify_asan_link_order=0 LD_LIBRARY_PATH=$prefix/lib "$prefix/$1"
}
"$cxx" -std=c++20 -Wall -Wextra -Werror "$@" -I"$prefix/include" "$sources/utility.cpp" -o "$prefix/utility" -L"$prefix/lib" -lkvovru
run utility
"$cc" -std=c11 -Wall -Wextra -Werror "$@" -I"$prefix/include" "$sources/eeprom.c" -o "$prefix/eeprom" -L"$prefix/lib" -lkvovru
run eeprom
