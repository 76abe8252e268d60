#!/bin/sh
# Starts the current version. Updates never replace this file: all later versions have to get along with it.
#
# A new version is on trial until it takes the link "fallback" away. If it ends before that, or needs more than a minute
# for it, the version before comes back. Only ends with these codes are no failure:
#   75  start me again
#   76  I have quit in order: somebody wanted it, or another client runs already
home=$(dirname "$(readlink -f "$0")")
export NODE_ENV=production VD_START_AGAIN_CODE=75 VD_QUIT_CODE=76 VD_LAUNCHER="$home/harbel"
trap 'ended=1; kill -TERM "$client" 2>/dev/null' TERM INT HUP
is_on_trial() { [ -L "$home/fallback" ] && [ "$(readlink "$home/current")" = "$version" ]; }
while :; do
  is_on_trial || left=${VD_TRIAL_SECONDS:-60}    # for all starts of a trial together
  version=$(readlink "$home/current")
  "$home/$version/bin/node" "$home/$version/main/index.js" "$@" & client=$!
  while is_on_trial && kill -0 "$client" 2>/dev/null; do
    [ "$left" != 0 ] || kill -KILL "$client"
    sleep 1; left=$((left - 1))
  done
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
