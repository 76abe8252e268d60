import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { diagHostOf, extractUploadHost, normalizeDiagIp } from '../../common/diagAddresses';
import {
  type FailureReason,
  HostFailure,
  type HostFailureCode,
  hostFailureTexts,
  hostTextOf,
} from '../../common/hostFailure';
import { textOfError } from '../../common/textOfError';
import { TransferErrorCode } from '../../common/transferErrorCode';
import type { FailureDiag } from '../../common/transferTask';

/** Something at the target, or the way there, refuses the download. */
export class DownloadTargetError extends HostFailure {
  override name = 'DownloadTargetError';

  constructor(
    code: HostFailureCode,
    readonly errorCode: TransferErrorCode,
    readonly osErrno?: string,
  ) {
    super(code);
  }
}

/** The system's name for a failure, such as "ENOSPC". */
export function osErrnoOf(error: unknown): string | undefined {
  if (error instanceof HostFailure) return error instanceof DownloadTargetError ? error.osErrno : undefined;
  const { code } = Object(error);
  return typeof code === 'string' ? code : undefined;
}

/** What an event says of a failure. */
interface EventWords {
  msg: string;
  failure?: FailureReason;
}

/** The host's own text of a code, and the code itself, by which pages find their text. */
export function eventWords(code: HostFailureCode, values?: FailureReason['values']): EventWords {
  const failure: FailureReason = { code, values };
  return { msg: hostTextOf(failure), failure };
}

/** The text of whatever was thrown, and its code if it has one. */
export const eventWordsOf = (error: unknown): EventWords => ({
  msg: textOfError(error),
  failure: error instanceof HostFailure ? { code: error.code, values: error.values } : undefined,
});

/** What the snapshot of a failed task says: the words of its event, or the text of `code` where the event has none. */
export function snapshotFailure(code: HostFailureCode, event = eventWords(code)) {
  return { errorMessage: event.msg || hostFailureTexts[code], failure: event.failure };
}

/** What the engine threw, by its number. */
export class UploadEngineError extends Error {
  override name = 'UploadEngineError';

  constructor(
    readonly errorCode: number,
    cause: unknown,
  ) {
    super(textOfError(cause), { cause });
  }
}

const diskFull = /ENOSPC|no space|disk full|not enough space|磁盘空间不足/i;
const refused = /EACCES|EPERM|EROFS|permission denied|access is denied|read-only file system|拒绝访问/i;

/** The local reason behind a failure of the engine, or the engine's own code. */
export function mapEngineErrorCode(code: number, message = ''): number {
  if (diskFull.test(message)) return TransferErrorCode.LOCAL_DISK_FULL;
  if (refused.test(message)) return TransferErrorCode.LOCAL_IO_DENIED;
  return code === -1 ? TransferErrorCode.ENGINE_IO_FAILED : code;
}

export function normalizeEngineError(error: unknown): unknown {
  if (typeof error !== 'object' || error === null) return error;
  const { errorCode, code, message } = error as { errorCode?: unknown; code?: unknown; message?: unknown };
  const named = code === 'GenericFailure' ? /\(code (-?\d+)\)$/.exec(String(message))?.[1] : undefined;
  const number = [errorCode, code, named === undefined ? undefined : Number(named)].find(
    Number.isSafeInteger,
  );
  return number === undefined ? error : new UploadEngineError(number as number, error);
}

/** The engine, or the system, could not read the file of an upload. */
export const isSourceFileFailure = (code: unknown): boolean =>
  code === 40001 || code === 10006 || code === 'ENOENT';

type SourceFile =
  | { status: 'exists' }
  | { status: 'missing'; reason: 'upload_source_missing'; osErrno: 'ENOENT' }
  | { status: 'denied'; osErrno: string }
  | { status: 'unknown'; osErrno?: string };

const probeLimitMs = 2000;

/** Whether the file of a failed upload is still there. A dead network drive may never answer. */
export async function probeSourceFile(file: string): Promise<SourceFile> {
  const answered = new AbortController();
  const limit = wait(probeLimitMs, { status: 'unknown' } as const, { signal: answered.signal, ref: false });
  limit.catch(() => {}); // the file was faster
  try {
    return await Promise.race([look(file), limit]);
  } finally {
    answered.abort();
  }
}

async function look(file: string): Promise<SourceFile> {
  try {
    await stat(file);
    return { status: 'exists' };
  } catch (error) {
    const code = String((error as NodeJS.ErrnoException).code ?? '')
      .trim()
      .toUpperCase();
    if (code === 'ENOENT') return { status: 'missing', reason: 'upload_source_missing', osErrno: code };
    if (code === 'EACCES' || code === 'EPERM') return { status: 'denied', osErrno: code };
    return { status: 'unknown', osErrno: code || undefined };
  }
}

export function buildDownloadFailureDiag(
  error: FailureDiag | undefined,
  url: string | undefined,
  ip: string | undefined,
): FailureDiag | undefined {
  return given({
    engineCode: error?.engineCode,
    httpStatus: error?.httpStatus,
    osErrno: error?.osErrno || undefined,
    downloadHost: error?.downloadHost ?? diagHostOf(url),
    downloadIp: normalizeDiagIp(error?.downloadIp) ?? normalizeDiagIp(ip),
  });
}

export function buildUploadFailureDiag(
  error: FailureDiag | undefined,
  serverName?: string,
): FailureDiag | undefined {
  return given({
    engineCode: error?.engineCode,
    osErrno: error?.osErrno || undefined,
    uploadHost: extractUploadHost(error?.uploadHost) ?? extractUploadHost(serverName),
  });
}

/** Without the fields that have no value, and nothing when none has one. */
function given(diag: FailureDiag): FailureDiag | undefined {
  const fields = Object.entries(diag).filter(([, value]) => value !== undefined);
  return fields.length ? Object.fromEntries(fields) : undefined;
}
