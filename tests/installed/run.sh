#!/usr/bin/env bash
# Installs a build and tries README.md's "Without a task" on it: its very commands must print what it says.
# run.sh BUILD_FOLDER C++_COMPILER C_COMPILER [FLAG...]
set -eu
project=$(realpath "$(dirname "$0")/../..") build=$(realpath "$1") cxx=$2 c=$3
shift 3
flags=(-Wall -Wextra -Werror "$@")
export HOME=$build/installed
rm -rf "$HOME"
section=$(sed -n '/^## Without a task/,/^## [^W]/p' "$project/README.md")
eval "$(grep '^to=' <<< "$section")"
cmake --install "$build" --prefix "$to" > "$build/installed.log"
cd
ln -s "$project/examples" .

cc() { command "$c" "${flags[@]}" "$@"; }
c++() { command "$cxx" "${flags[@]}" "$@"; }
diff <(grep '^Dev1' <<< "$section") <(eval "$(grep -E '^(kvovru=|cc |c\+\+ )' <<< "$section")" || echo failed)

for program in names reload; do
  cc "$project/tests/installed/$program.c" -o $program -I "$to/include" -L "$to/lib" -Wl,-rpath,"$to/lib" -lkvsimulated
done
./names
./reload "$to"/lib/libkvovru.so.*.*.*
