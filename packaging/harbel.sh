#!/bin/sh
# Starts the current version. Each version that has started puts its own launcher here, which has to get along with the
# version before, too.
#
# A new version is on trial until it takes the link "fallback" away. If it ends before that, or needs more than a minute
# for it, in all its starts together, the version before comes back. On a slow machine it has up to three times as long.
# Only ends with these codes are no failure:
#   75  start me again
#   76  I have quit in order: somebody wanted it, or another client runs already
home=$(dirname "$(readlink -f "$0")")
export NODE_ENV=production VD_START_AGAIN_CODE=75 VD_QUIT_CODE=76 VD_LAUNCHER="$home/harbel"
trap 'ended=1; kill -TERM "$client" 2>/dev/null' TERM INT HUP
# Who may not write here can neither end a trial nor go back, and gets the version before until somebody else has.
is_on_trial() { [ -L "$home/fallback" ] && [ -w "$home" ] && [ "$(readlink "$home/current")" = "$version" ]; }
# So far the client has mostly waited for the processor, or some program waits for the disk now.
is_slow() {
  read -r worked waited _ 2>/dev/null < "/proc/$client/schedstat"
  [ $((waited > 2 * worked)) = 1 ] || ! grep -q '^procs_blocked 0' /proc/stat
}
while :; do
  version=$(readlink "$home/current")
  [ -w "$home" ] || version=$(readlink "$home/fallback" || echo "$version")
  trial="$home/$version/trial"    # how many seconds are left of it
  left=$(cat "$trial" 2>/dev/null)
  left=${left:-${VD_TRIAL_SECONDS:-60}}
  "$home/$version/bin/node" "$home/$version/main/index.js" "$@" & client=$!
  while is_on_trial && kill -0 "$client" 2>/dev/null; do
    [ "$left" -gt 0 ] || kill -KILL "$client"
    sleep 1; second=$((second + 1))
    [ $((second % 3)) != 0 ] && is_slow || left=$((left - 1))
    echo "$left" > "$trial"
  done
  # Where another start has taken this version back, its client, which hangs, would keep the one before from starting.
  [ -z "$second" ] || [ -L "$home/fallback" ] || [ "$(readlink "$home/current")" = "$version" ] ||
    kill -KILL "$client" 2>/dev/null
  while :; do wait "$client"; code=$?; kill -0 "$client" 2>/dev/null || break; done
  case $code in 129 | 130 | 143) ended=1 ;; esac    # a signal came before the client could listen to it
  if [ "$code" = 75 ]; then    # start again, without the links that were opened
    for arg; do shift; case $arg in harbel:*) ;; *) set -- "$@" "$arg" ;; esac; done
  elif [ "$code" = 76 ]; then exit 0
  elif [ -z "$ended" ] && is_on_trial; then
    echo "$version" > "$home/failed"
    mv -fT "$home/fallback" "$home/current"    # one rename undoes the update
  else exit "$code"; fi
done
