#!/bin/sh
# Starts the current version, and goes back to the one before if a new one doesn't start.
home=$(dirname "$(readlink -f "$0")")
export NODE_ENV=production VD_START_AGAIN_CODE=75 VD_LAUNCHER="$home/harbel"
trap 'ended=1; kill -TERM "$client" 2>/dev/null' TERM INT HUP
while :; do
  "$home/current/bin/node" "$home/current/main/index.js" "$@" & client=$!
  left=${VD_TRIAL_SECONDS:-60}
  while [ -L "$home/fallback" ] && kill -0 "$client" 2>/dev/null; do
    [ "$left" -gt 0 ] || kill -KILL "$client"
    sleep 1; left=$((left - 1))
  done
  while :; do wait "$client"; code=$?; kill -0 "$client" 2>/dev/null || break; done
  if [ "$code" = 75 ]; then    # start again, without the links that were opened
    for arg; do shift; case $arg in harbel:*) ;; *) set -- "$@" "$arg" ;; esac; done
  elif [ "$code" != 0 ] && [ -z "$ended" ] && [ -L "$home/fallback" ]; then
    readlink "$home/current" > "$home/failed"
    mv -fT "$home/fallback" "$home/current"    # one rename undoes the update
  else exit "$code"; fi
done
