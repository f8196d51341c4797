#!/usr/bin/env bash
# tour.sh BUILD: the host program, with a service of its own that ends with it.
set -euo pipefail
coproc service { exec "$1/tests/support/web_service"; }
read -r port <&"${service[0]}"
read -r certificate <&"${service[0]}"
read -r deployment <&"${service[0]}"
SSL_CERT_FILE=$certificate no_proxy=127.0.0.1 exec "$1/host/host" "https://127.0.0.1:$port" "$deployment"
