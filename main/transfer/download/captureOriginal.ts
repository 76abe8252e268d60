import type { BigIntStats } from 'node:fs';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadEngine, TargetCapture } from '../../../engine';
import { DownloadTargetError } from '../failures';
import { lookAt, targetChanged } from './checkpointFiles';
import type { DownloadRecord } from './DownloadRecord';
import { matchesOriginal } from './overwriteIdentity';

/** Lets the engine see the file that the user has agreed to replace: it replaces only that one. */
export async function captureOriginal(
  engine: DownloadEngine,
  record: DownloadRecord,
  version: BigIntStats,
): Promise<TargetCapture> {
  if (version.ino === 0n)
    throw new DownloadTargetError('target/original-unsure', TransferErrorCode.TARGET_UNAVAILABLE);
  let capture: TargetCapture;
  try {
    capture = await engine.captureDownloadTarget(record.targetPath);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    throw new DownloadTargetError(
      'target/original-unreadable',
      mapOsErrorToTransferCode(code) ?? TransferErrorCode.TARGET_UNAVAILABLE,
      code,
    );
  }
  const now = lookAt(record.targetPath);
  if (!now || !matchesOriginal(record, now)) throw targetChanged();
  return capture;
}
