import { type BigIntStats, closeSync, constants, fstatSync, openSync } from 'node:fs';
import path from 'node:path';
import type { HostFailureCode } from '../../../common/hostFailure';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { type FileContent, type FileMark, type HashThreads, onlyOrdinaryFile } from '../../../engine';
import { DownloadTargetError } from '../failures';
import { lookAt, targetChangedInCheck } from './checkpointFiles';
import type { DownloadRecord } from './DownloadRecord';
import { sameFileMark } from './fileMarks';
import { matchesOriginal } from './overwriteIdentity';
import { assertDestinationMounted } from './recordedDestination';

/** The file is not what the cloud has. */
export class DownloadVerifyMismatchError extends DownloadTargetError {
  constructor(
    code: HostFailureCode,
    errorCode: TransferErrorCode,
    readonly verifiedVersion: BigIntStats,
  ) {
    super(code, errorCode);
  }
}

interface Expected {
  /** The file, if somebody has just looked at it. */
  found?: BigIntStats;
  /** Not compared when absent. */
  size?: number;
  /** In lower-case hex; not compared when absent. */
  sha1?: string;
  /** What somebody has read there already: it is read again only if it seems wrong. */
  readBack?: FileContent;
  /** Whose original may still lie there. */
  record?: DownloadRecord;
  signal?: AbortSignal;
  onProgress?(bytes: number): void;
}

/** Reads back what was written. */
export class SavedFileCheck {
  constructor(private readonly threads: Pick<HashThreads, 'hashFile'>) {}

  /** Answers the file as it was checked, or throws what is wrong with it. */
  async check(file: string, expected: Expected): Promise<BigIntStats> {
    const { size, sha1, readBack, record, signal, onProgress } = expected;
    signal?.throwIfAborted();
    assertDestinationMounted(path.dirname(file));
    const found = expected.found ?? lookAt(file);
    if (!found) throw Object.assign(new Error(`ENOENT: no such file, '${file}'`), { code: 'ENOENT' });
    if (!found.isFile()) {
      throw new DownloadTargetError('check/no-file', TransferErrorCode.VERIFY_NO_FILE);
    }
    if (record && matchesOriginal(record, found)) {
      throw new DownloadTargetError('check/old-file', TransferErrorCode.VERIFY_TARGET_CHANGED);
    }
    const descriptor = openSync(file, constants.O_RDONLY | onlyOrdinaryFile);
    try {
      const opened = fstatSync(descriptor, { bigint: true });
      if (!opened.isFile() || !sameFileMark(found, opened, 'handle')) throw targetChangedInCheck();
      const isWrongSize = size !== undefined && opened.size !== BigInt(size);
      const isWrongContent =
        !isWrongSize &&
        sha1 !== undefined &&
        !(readBack?.sha1 === sha1 && isUnwritten(readBack.version, opened)) &&
        (await this.threads.hashFile(descriptor, { signal, onProgress })).sha1 !== sha1;
      signal?.throwIfAborted();
      const now = lookAt(file);
      // Whoever writes there meanwhile makes any mismatch.
      if (!now?.isFile() || !sameFileMark(found, now)) throw targetChangedInCheck();
      if (isWrongSize) {
        throw new DownloadVerifyMismatchError(
          'check/wrong-size',
          TransferErrorCode.VERIFY_SIZE_MISMATCH,
          now,
        );
      }
      if (isWrongContent) {
        throw new DownloadVerifyMismatchError(
          'check/wrong-content',
          TransferErrorCode.VERIFY_SHA_MISMATCH,
          now,
        );
      }
      return now;
    } finally {
      closeSync(descriptor);
    }
  }
}

/** A name that came or went since says nothing about the content. */
const isUnwritten = (before: FileMark, now: FileMark) =>
  (['dev', 'ino', 'size', 'mtimeNs'] as const).every(field => before[field] === now[field]);
