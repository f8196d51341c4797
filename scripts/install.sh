#!/usr/bin/env bash
# install.sh PACKAGE...: installs Debian packages, as root. Servers among them stay off.
set -euo pipefail
export DEBIAN_FRONTEND=noninteractive
apt=(apt-get -y -o DPkg::Lock::Timeout=300 --no-install-recommends)

# Here the limit doesn't apply: it ends at once while another program holds the lists.
for ((tries = 60; tries > 0; --tries)); do
  "${apt[@]}" update && break
  sleep 5
done

# Debian starts servers as soon as they are installed, unless this file forbids it, and at boot.
policy=/usr/sbin/policy-rc.d
if [ ! -e "$policy" ]; then
  trap 'rm -f "$policy"' EXIT
  printf '#!/bin/sh\nexit 101\n' > "$policy"
  chmod +x "$policy"
fi
"${apt[@]}" install "$@"
for server in mosquitto nginx squid; do
  if [[ " $* " == *" $server"* ]] && command -v systemctl > /dev/null; then
    systemctl disable "$server"
  fi
done
