/** Of a time that the service tells in either unit, since 1970. 0 when there is none. */
export function millisecondsOf(time = 0): number {
  if (!Number.isFinite(time) || time <= 0) return 0;
  return time > 1e11 ? time : time * 1000;
}
