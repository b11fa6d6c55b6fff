#!/usr/bin/env bash
# Runs a command with a PostgreSQL server of its own, named in DATABASE_URL: scripts/with-postgres.sh npm run bench
# If DATABASE_URL names a server already, the command runs with that one.
set -euo pipefail
[ -n "${DATABASE_URL:-}" ] && exec "$@"

newest() { ls /usr/lib/postgresql/*/bin/initdb 2>/dev/null | sort -V | tail -n 1; }
if [ -z "$(newest)" ]; then
  if [ "$(id -u)" != 0 ] || ! command -v apt-get >/dev/null; then
    echo "PostgreSQL is not installed: install it, or name a server in DATABASE_URL." >&2
    exit 1
  fi
  echo "Installing PostgreSQL …"
  apt-get update -qq
  DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends postgresql >/dev/null
fi
bin=$(dirname "$(newest)")
folder=$(mktemp -d)
# the server refuses to run as root
as() { if [ "$(id -u)" = 0 ]; then setpriv --reuid=postgres --regid=postgres --clear-groups "$@"; else "$@"; fi; }
[ "$(id -u)" = 0 ] && chown postgres "$folder"
stop() { as "$bin/pg_ctl" -D "$folder/db" -m immediate stop >/dev/null || true; rm -rf "$folder"; }
trap stop EXIT
as "$bin/initdb" -D "$folder/db" -U office --auth=trust --encoding=UTF8 --no-sync >/dev/null
start() {
  port=$((20000 + RANDOM % 12000))
  as "$bin/pg_ctl" -D "$folder/db" -w -t 600 -l "$folder/log" \
    -o "-c listen_addresses=127.0.0.1 -c port=$port -c unix_socket_directories=$folder -c max_connections=1000" \
    start >/dev/null 2>&1
}
# another program may have the port
tries=0
until start; do
  ((++tries < 9)) || { cat "$folder/log" >&2; exit 1; }
done
DATABASE_URL="postgres://office@127.0.0.1:$port/postgres" "$@"
