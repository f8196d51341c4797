#!/usr/bin/env bash
# turkish.sh BUILD: the tour, and the tests of all areas that read JSON, in hosts that have set a
# Turkish locale. It writes 1.234,5 as a German one does, and its capital i isn't I.
set -euo pipefail
build=$1 locales=$(mktemp -d)
trap 'rm -rf "$locales"' EXIT
localedef -i tr_TR -f UTF-8 "$locales/tr_TR.UTF-8"
chmod 755 "$locales" # for servers that go on as somebody else
in_turkish=(env "LOCPATH=$locales" LC_ALL=tr_TR.UTF-8 "LD_PRELOAD=$build/tests/support/libhost_locale.so")

"${in_turkish[@]}" "$(dirname "$0")/../scripts/tour.sh" "$build"

# They wait more than they work, and the first one longest.
printf '%s\n' provider_clients account biz calendar_mail calls catalogue chat chat_files client \
  documents file_service hub marketplace meeting monitor_log phone platform requests telemetry |
  "${in_turkish[@]}" xargs -P 4 -I AREA env "$build/tests/test_AREA" --gtest_brief=1
