import type { RateStats } from '../../../common/netDiag';

/** How many bytes had come `t` milliseconds after the beginning. */
export interface RatePoint {
  t: number;
  bytes: number;
}

const warmUpMs = 1000;
const lumpBytes = 2 * 2 ** 20;
/** A shorter run says nothing about a steady rate. */
export const steadyMs = 2500;

/** Between two points the bytes have come evenly. */
export function bytesAt(points: readonly RatePoint[], t: number): number {
  if (t <= 0) return 0;
  let before: RatePoint = { t: 0, bytes: 0 };
  for (const point of points) {
    if (point.t >= t) {
      const share = point.t === before.t ? 1 : (t - before.t) / (point.t - before.t);
      return before.bytes + (point.bytes - before.bytes) * share;
    }
    before = point;
  }
  return before.bytes;
}

/** Slow lines take their bytes in lumps: one second of them may hold what went in three. */
export const lumpsMs = (avgBps: number, durationMs: number) =>
  Math.max(1000, Math.min((lumpBytes / Math.max(avgBps, 1)) * 1000, durationMs));

export function computeRateStats(points: readonly RatePoint[], durationMs: number): RateStats {
  const gain = (from: number, to: number) => bytesAt(points, to) - bytesAt(points, from);
  const avgBps = durationMs > 0 ? (gain(0, durationMs) / durationMs) * 1000 : 0;
  const isSteady = durationMs >= steadyMs;
  const steadyBps = isSteady ? (gain(warmUpMs, durationMs) / (durationMs - warmUpMs)) * 1000 : avgBps;
  const spanMs = lumpsMs(avgBps, durationMs);
  const spans = endsUpTo(durationMs, spanMs, 250).map(end => (gain(end - spanMs, end) / spanMs) * 1000);
  const samples = endsUpTo(durationMs, 500, 500).map(end => Math.round(gain(end - 500, end) * 2));
  return {
    avgBps: Math.round(avgBps),
    steadyBps: Math.round(steadyBps),
    peakBps: Math.round(Math.max(steadyBps, ...spans)),
    samples,
  };
}

function endsUpTo(limit: number, first: number, step: number): number[] {
  const count = Math.max(0, Math.floor((limit - first) / step) + 1);
  return Array.from({ length: count }, (_, at) => first + at * step);
}
