/**
 * Turns the browser's resource timings into one fixed set of fields, rounded to two decimals, and
 * scores how evenly a stream arrived. There are two readings of an entry: the strict one puts -1
 * wherever a time is missing or impossible, the plain one subtracts as it is and can give negative
 * numbers. A reader of the fields has to know which of them was used.
 */
const round = (value: number): number => Math.round(value * 100) / 100;
const isTime = (value: number | undefined): value is number => Number.isFinite(value) && value! >= 0;

/** To two decimals, or -1 for what is no time. */
export const roundTime = (value: number | undefined): number => (isTime(value) ? round(value) : -1);

/**
 * Two zeros mean that nothing was measured, so they give -1 and not 0. An end before its start
 * also becomes -1, by way of roundTime.
 */
export const timingDiff = (start: number | undefined, end: number | undefined): number =>
  isTime(start) && isTime(end) && (start || end) ? roundTime(end - start) : -1;

export type TimingFields = Record<(typeof names)[number], number>;

/**
 * The type and noTiming both come from this list, so a name added here must also be filled in by
 * both readings.
 */
const names = [
  'preHandleTime',
  'duration',
  'domainLookup',
  'connectTime',
  'tlsTime',
  'tcpAndRequestGap',
  'requestTime',
  'responseTime',
] as const;

/** For what the browser has told nothing of. */
export const noTiming = Object.fromEntries(names.map(name => [name, -1])) as TimingFields;

/** What is missing is -1. */
export const strictTiming = (entry: PerformanceResourceTiming): TimingFields => ({
  preHandleTime: timingDiff(entry.fetchStart, entry.domainLookupStart),
  duration: roundTime(entry.duration),
  domainLookup: timingDiff(entry.domainLookupStart, entry.domainLookupEnd),
  connectTime: timingDiff(entry.connectStart, entry.connectEnd),
  tlsTime: entry.secureConnectionStart ? timingDiff(entry.secureConnectionStart, entry.connectEnd) : -1,
  tcpAndRequestGap: -1,
  requestTime: timingDiff(entry.connectEnd, entry.responseStart),
  responseTime: timingDiff(entry.responseStart, entry.responseEnd),
});

/** What is missing is 0, and differences stay as they are. */
export const plainTiming = (entry: PerformanceResourceTiming): TimingFields => ({
  preHandleTime: entry.domainLookupStart ? round(entry.domainLookupStart - entry.fetchStart) : 0,
  duration: round(entry.duration),
  domainLookup: round(entry.domainLookupEnd - entry.domainLookupStart),
  connectTime: round(entry.connectEnd - entry.connectStart),
  tlsTime: round(entry.connectEnd - entry.secureConnectionStart),
  tcpAndRequestGap: 0,
  requestTime: round(entry.responseStart - entry.connectEnd),
  responseTime: round(entry.responseStart ? entry.responseEnd - entry.responseStart : entry.duration),
});

/**
 * Each limit is exclusive and the first that fits wins, so they must ascend: 499 ms scores 1, 500
 * ms scores 0.5, and 60 seconds or more score 0.
 */
const fluencyBands = [
  [500, 1],
  [1000, 0.5],
  [3000, 0.25],
  [10_000, 0.125],
  [60_000, 0.0625],
] as const;

/** How evenly a stream came, from the times between its pieces. */
export function computeFluency(intervals: readonly number[]): { isStuck: boolean; fluency: number } {
  const scores = intervals.map(ms => fluencyBands.find(([below]) => ms < below)?.[1] ?? 0);
  // Without intervals this divides by 1, which gives 0 instead of NaN.
  const mean = scores.reduce<number>((sum, score) => sum + score, 0) / (scores.length || 1);
  return { isStuck: intervals.some(ms => ms > 60_000), fluency: Math.round(mean * 10_000) / 10_000 };
}
