#!/usr/bin/env bash
# example.sh BUILD: the example can be built with nothing but the installed package, and signs in.
set -euo pipefail
build=$1 example=$(dirname "$(readlink -f "$0")")/../example
cd "$(mktemp -d)"
trap 'rm -rf "$PWD"' EXIT
cmake --install "$build" --prefix "$PWD/package" > /dev/null
cmake -G Ninja -S "$example" -B build -DCMAKE_PREFIX_PATH="$PWD/package"
cmake --build build

# The libraries are hardened, and don't tell where they were built.
source=$(readlink -f "$example/..")
for library in package/lib/*.so; do
  readelf --dynamic --segments --dyn-syms --wide "$library" > facts
  for fact in BIND_NOW GNU_RELRO __stack_chk_fail _chk@; do grep -F "$fact" facts > /dev/null; done
  if strings --all "$library" | grep -F -e "$source" -e "$(readlink -f "$build")"; then exit 1; fi
done

# Every header brings what it needs.
(cd package/include && find qWebService -name '*.h' | sed 's/.*/#include <&>/') > headers.cpp
# shellcheck disable=SC2046
c++ -std=c++20 -fsyntax-only -Wall -Wextra -Werror -Ipackage/include $(pkg-config --cflags jsoncpp) headers.cpp

coproc service { exec "$build/tests/support/web_service"; }
read -r _ <&"${service[0]}"
read -r certificate <&"${service[0]}"
read -r deployment <&"${service[0]}"
export SSL_CERT_FILE=$certificate
[ "$(build/sign_in "$deployment" ann.lee@example.com "correct horse")" = "Hello, Ann Lee" ]
