import { extractUploadHost, normalizeDiagIp } from '../../../common/diagAddresses';
import type { FailureDiag } from '../../../common/transferTask';
import { causesOf } from './causesOf';

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);
const numberOf = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

function httpStatusOf(value: unknown): number | undefined {
  const status = numberOf(value);
  return status !== undefined && status >= 100 && status <= 599 ? status : undefined;
}

/** Printable letters alone: trace ids come from servers. */
export const normalizeTraceId = (value: unknown): string | undefined =>
  textOf(value)
    ?.replace(/[^\x21-\x7e]/g, '')
    .slice(0, 64) || undefined;

/** "ENOSPC", or a Windows code such as "0x80070070". */
export function normalizeOsErrno(value: unknown): string | undefined {
  const text = textOf(value)?.trim() ?? '';
  if (/^[A-Z][A-Z\d_]{1,23}$/.test(text)) return text;
  return /^0x[\da-f]{4,8}$/i.test(text) && text[1] === 'x' ? `0x${text.slice(2).toUpperCase()}` : undefined;
}

/** What is known about a failure, the nearest cause first. Nothing else of an error is kept with a task. */
export function collectFailureDiag(error: unknown, seed: FailureDiag = {}): FailureDiag | undefined {
  const diag: FailureDiag = {};
  const take = (fields: FailureDiag) => {
    for (const [name, value] of Object.entries(fields))
      if (value !== undefined) (diag as Record<string, unknown>)[name] ??= value;
  };
  take(seed);
  for (const level of causesOf(error)) {
    const carried = level.failureDiag;
    if (typeof carried === 'object' && carried !== null) take(carriedFields(carried as FailureDiag));
    take(ownFields(level));
  }
  return Object.keys(diag).length ? diag : undefined;
}

const carriedFields = (carried: FailureDiag): FailureDiag => ({
  xTraceId: normalizeTraceId(carried.xTraceId),
  downloadHost: extractUploadHost(textOf(carried.downloadHost)),
  uploadHost: extractUploadHost(textOf(carried.uploadHost)),
  downloadIp: normalizeDiagIp(textOf(carried.downloadIp)),
  httpStatus: httpStatusOf(carried.httpStatus),
  engineCode: numberOf(carried.engineCode),
  osErrno: normalizeOsErrno(carried.osErrno),
});

function ownFields(error: Record<string, unknown>): FailureDiag {
  const httpStatus = numberOf(error.httpStatus);
  const windowsCode = error instanceof Error ? /\b0x8007[\da-f]{4}\b/i.exec(error.message)?.[0] : undefined;
  return {
    xTraceId: normalizeTraceId(error.traceId),
    httpStatus: httpStatus !== undefined && httpStatus > 0 ? httpStatus : httpStatusOf(error.status),
    engineCode: numberOf(error.engineCode),
    downloadHost: extractUploadHost(textOf(error.downloadHost)),
    uploadHost: extractUploadHost(textOf(error.uploadHost)),
    downloadIp: normalizeDiagIp(textOf(error.downloadIp)),
    osErrno: normalizeOsErrno(error.code) ?? normalizeOsErrno(windowsCode),
  };
}
