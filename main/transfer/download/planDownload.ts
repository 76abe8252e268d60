import { realpathSync } from 'node:fs';
import path from 'node:path';
import type { EngineEventCallback } from '../TransferEngineEvent';
import { checkpointLost } from './checkpointFiles';
import { checkpointVersionOf, sha1Of } from './checkpointVersion';
import { type DestinationCleanups, sameOwner } from './DestinationCleanups';
import type { AssignedTarget, DownloadRecord, FullDownloadInfo } from './DownloadRecord';
import type { DownloadTargets } from './DownloadTargets';
import { overwriteIdentityOf } from './overwriteIdentity';
import { samePath } from './pathComparisonKey';
import { prepareDirectory } from './prepareDirectory';
import { assertDestinationMounted } from './recordedDestination';
import { rememberForTurn } from './rememberForTurn';
import { decideResume, settleResume } from './resumeDecision';
import type { DownloadTargetJournal } from './targetRecords';

export interface DownloadOrder {
  taskId: string;
  savePath: string;
  downloadInfo: FullDownloadInfo;
  allowOverwrite: boolean;
  /** A file with its content may be there already, and is the download then. */
  mayBeThere?: boolean;
  callback: EngineEventCallback;
  /** Something else has come to its name: it has found another one. */
  onMoved?(target: AssignedTarget): void;
  /** What an earlier start of the task has answered. */
  resumePath?: string;
  overwriteIdentity?: string;
  checkpointVersion?: string;
  requireExistingCheckpoint?: boolean;
  journal?: DownloadTargetJournal;
}

interface Plan {
  record: DownloadRecord;
  /** The partial files of the task's earlier run are of no use. */
  resetCheckpoint: boolean;
  /** The engine may not take the task for its earlier run. */
  isolateKey: boolean;
  checkpointVersion: string;
}

interface Surroundings {
  uin: number;
  /** The task's earlier run. */
  existing: DownloadRecord | undefined;
  targets: DownloadTargets;
  cleanups: DestinationCleanups;
}

const prepareOnce = rememberForTurn(prepareDirectory);

/** Fixes which local file a download writes, and what it goes on from. Throws what refuses it. */
export function planDownload(
  order: DownloadOrder,
  fileId: string,
  { uin, existing, targets, cleanups }: Surroundings,
): Plan {
  const { downloadInfo: info, allowOverwrite } = order;
  const owner = { fileId, uin };
  const sha = sha1Of(info);
  // A task that never had a target has nothing that it could go on from.
  const requireExistingCheckpoint = Boolean(
    order.requireExistingCheckpoint && (order.resumePath || order.checkpointVersion || order.journal?.record),
  );
  if (requireExistingCheckpoint && (allowOverwrite || existing)) throw checkpointLost();
  const wanted = path.resolve(order.savePath);
  const directory = requireExistingCheckpoint ? existingDirectory(wanted) : prepareOnce(wanted);

  const isPrevious =
    existing && sameOwner(existing, owner) && samePath(existing.createParams.savePath, directory);
  const previous = isPrevious ? existing : undefined;
  const before = previous?.createParams.downloadInfo;
  const sameSource = before?.fileSha1 === info.fileSha1 && before.fileSize === info.fileSize;

  const decision = decideResume({
    ...order,
    owner,
    directory,
    info,
    requireExistingCheckpoint,
    previous,
    sameSource,
  });
  const wish = {
    directory,
    name: info.filename,
    allowOverwrite,
    owner,
    welcomeSize: order.mayBeThere && sha && !allowOverwrite ? info.fileSize : undefined,
  };
  const target = targets.resolveTarget({
    ...wish,
    previous,
    sameSource,
    resumePath: decision.resumePath,
    checkpointVersionChanged: decision.checkpointVersionChanged,
    recordedCheckpoint: decision.recordedCheckpoint,
  });
  const { filename, targetPath } = target;
  const isSameTarget = previous !== undefined && samePath(previous.targetPath, targetPath);
  const record: DownloadRecord = {
    callback: order.callback,
    onMoved: order.onMoved,
    wish,
    ...owner,
    nativeKey: fileId,
    createParams: { savePath: directory, downloadInfo: { ...info, filename } },
    targetPath,
    allowOverwrite,
    downloadOverwriteIdentity: overwriteIdentity(),
    creatingNative: false,
    startRequested: false,
    paused: false,
    autoRecreateCount: 0,
    reuseTarget: target.reuseTarget ?? false,
    reconcileExisting: false,
    guardedOverwrite: false,
    stallRecoveryBurstCount: 0,
    stallRecoveryTotalCount: 0,
    lastDownloadedBytes: 0,
    // It was paused before its file was checked.
    recoveryPath: isSameTarget ? previous?.recoveryPath : undefined,
    placedFile: isSameTarget ? previous?.placedFile : undefined,
    ...settleResume(decision, target, cleanups),
  };
  return {
    record,
    resetCheckpoint: target.resetCheckpoint ?? false,
    isolateKey: target.isolateKey ?? false,
    checkpointVersion: checkpointVersionOf(owner, targetPath, info.fileSize, sha ?? ''),
  };

  /** Of the file that may be replaced: what the user has agreed to, not what has come there since. */
  function overwriteIdentity(): string | undefined {
    if (isSameTarget) return previous.downloadOverwriteIdentity;
    if (target.reuseTarget)
      return /^[\da-f]{64}$/.test(order.overwriteIdentity ?? '') ? order.overwriteIdentity : undefined;
    return allowOverwrite && target.previousFile
      ? overwriteIdentityOf(fileId, uin, targetPath, target.previousFile)
      : undefined;
  }
}

function existingDirectory(directory: string): string {
  assertDestinationMounted(directory);
  try {
    return realpathSync.native(directory);
  } catch {
    throw checkpointLost();
  }
}
