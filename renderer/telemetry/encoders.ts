import { fileExtensions, type TelemetryFieldsOf } from '../../common/telemetry/events';
import { classifyFileKind } from './classifyFileKind';

type FileFields = Pick<
  TelemetryFieldsOf<'upload_started'>,
  'fileKind' | 'fileExt' | 'sizeBucket' | 'attemptBucket'
>;

const mebibyte = 1024 ** 2;

export function toSizeBucket(size: number | undefined): FileFields['sizeBucket'] {
  if (size === undefined || !Number.isFinite(size) || size < 0) return 'unknown';
  if (size === 0) return '0';
  if (size < mebibyte) return '<1m';
  if (size < 10 * mebibyte) return '1m-10m';
  if (size < 100 * mebibyte) return '10m-100m';
  return size < 1024 * mebibyte ? '100m-1g' : '>=1g';
}

export function toFileExtBucket(name: string | undefined): FileFields['fileExt'] {
  const base = name?.split(/[/\\]/).at(-1) ?? '';
  const dot = base.lastIndexOf('.');
  const extension =
    dot > 0
      ? base
          .slice(dot + 1)
          .trim()
          .toLowerCase()
      : '';
  if (!extension) return 'none';
  return fileExtensions.find(known => known === extension) ?? 'other';
}

/** All that is told of a file's name. */
export const fileFields = (
  name: string,
  size?: number,
): Pick<FileFields, 'fileKind' | 'fileExt' | 'sizeBucket'> => ({
  fileKind: classifyFileKind(name),
  fileExt: toFileExtBucket(name),
  sizeBucket: toSizeBucket(size),
});

export function toAttemptBucket(attempt: number): FileFields['attemptBucket'] {
  if (attempt === 2) return '2';
  if (attempt > 5) return '6+';
  return attempt > 2 ? '3-5' : '1';
}

export const toIntString = (value: number | undefined): string | undefined =>
  value !== undefined && Number.isFinite(value) && value >= 0 ? String(Math.round(value)) : undefined;

export function toAvgSpeedBps(bytes = 0, ms = 0): string | undefined {
  return bytes > 0 && ms > 0 ? toIntString((bytes * 1000) / ms) : undefined;
}

export function toMedianMs(values: readonly number[]): string | undefined {
  const sorted = values.filter(value => Number.isFinite(value) && value >= 0).sort((a, b) => a - b);
  const middle = sorted.length >> 1;
  return toIntString(sorted.length % 2 ? sorted[middle] : (sorted[middle - 1]! + sorted[middle]!) / 2);
}

/** The three most frequent. */
export const formatTopCounts = (counts: ReadonlyMap<string, number> = new Map()): string | undefined =>
  [...counts]
    .sort(([a, left], [b, right]) => right - left || a.localeCompare(b))
    .slice(0, 3)
    .map(([key, count]) => `${key}:${count}`)
    .join(',') || undefined;

export const sanitizeDiagToken = (text: string | undefined, most = 64): string | undefined =>
  text?.replace(/[^\w.:-]/g, '').slice(0, most) || undefined;

export function toTelemetryHost(text: string | undefined): string | undefined {
  const host = text?.trim().toLowerCase().slice(0, 128) ?? '';
  return /^[a-z\d.-]+$/.test(host) ? host : undefined;
}

export function sanitizeIpAddress(text: string | undefined): string | undefined {
  const address = text?.trim().replace(/^\[|\]$/g, '') ?? '';
  const groups = address.split('.');
  if (groups.length === 4 && groups.every(group => /^\d{1,3}$/.test(group) && Number(group) <= 255)) {
    return address;
  }
  return address.includes(':') && /^[\da-f:]{2,45}$/i.test(address) ? address.toLowerCase() : undefined;
}

export const newTelemetryEventId = (): string => crypto.randomUUID();
