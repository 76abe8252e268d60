import type { TransferDirection } from './records';

type Binding = 'bandwidth' | 'workload' | 'cpu';

interface ParallelismInputs {
  /** In bytes per second. */
  perConnectionSpeed?: number;
  availableBandwidth?: number;
  optimalBlockSize?: number;
  totalBytes?: number;
  fileCount?: number;
  cpuCores?: number;
}

const usualSpeed = 4 * 1024 * 1024;
const usualBlock = 2 * 1024 * 1024;
const most = 10;

const given = (value: number | undefined) =>
  value !== undefined && Number.isFinite(value) && value > 0 ? value : undefined;
const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

/** How many transfers at once are worth it, and what it is that more would not help. */
export function computeSmartParallelism(
  direction: TransferDirection,
  inputs: ParallelismInputs,
): { n: number; binding: Binding | 'none'; factors: Partial<Record<Binding, number>> } {
  const bandwidth = given(inputs.availableBandwidth);
  const bytes = given(inputs.totalBytes);
  const files = given(inputs.fileCount);
  const cores = given(inputs.cpuCores);
  const workload = Math.min(
    bytes === undefined ? Infinity : Math.ceil(bytes / (given(inputs.optimalBlockSize) ?? usualBlock)),
    files === undefined ? Infinity : Math.floor(files),
  );
  const factors: Partial<Record<Binding, number>> = {
    ...(bandwidth !== undefined && {
      bandwidth: Math.ceil(bandwidth / (given(inputs.perConnectionSpeed) ?? usualSpeed)),
    }),
    ...(workload !== Infinity && { workload }),
    ...(cores !== undefined && {
      cpu: Math.round(Math.floor(cores) * (direction === 'upload' ? 0.75 : 1.5)),
    }),
  };
  const [least] = (Object.entries(factors) as [Binding, number][]).sort(([, a], [, b]) => a - b);
  if (!least) return { n: direction === 'upload' ? 2 : 3, binding: 'none', factors };
  const [binding, value] = least;
  return { n: clamp(value, 1, most), binding, factors };
}
