/*
 * Decides whether a new start goes on with what an earlier run has left, or begins afresh. This
 * takes two calls, because the target is chosen in between: `decideResume` weighs the request, the
 * journal's record and the owner's previous task, and `settleResume` holds the outcome against the
 * chosen target and the checkpoint files beside it. The second answers the fields that the
 * download's record takes over, and saves the new target in the journal at once or leaves a
 * function to do so after a cleanup.
 */
import path from 'node:path';
import {
  checkpointInTheWay,
  checkpointLost,
  hasCheckpointFiles,
  listCheckpointFiles,
} from './checkpointFiles';
import { checkpointVersionOf, sha1Of } from './checkpointVersion';
import type { DestinationCleanups } from './DestinationCleanups';
import type { DownloadOwner, DownloadRecord, FullDownloadInfo } from './DownloadRecord';
import type { DownloadTarget } from './DownloadTargets';
import { fullFileStamp } from './fileMarks';
import { samePath } from './pathComparisonKey';
import { assertDirectoryStamp, directoryStamp } from './recordedDestination';
import { rememberForTurn } from './rememberForTurn';
import type { DownloadTargetJournal, DownloadTargetRecord } from './targetRecords';

interface ResumeRequest {
  owner: DownloadOwner;
  /** Its real path. */
  directory: string;
  info: FullDownloadInfo;
  allowOverwrite: boolean;
  resumePath?: string;
  checkpointVersion?: string;
  requireExistingCheckpoint: boolean;
  journal?: DownloadTargetJournal;
  /** The owner's task in this folder. */
  previous?: DownloadRecord;
  sameSource: boolean;
}

/** How a new start stands to what an earlier one has left. */
export interface ResumeDecision {
  request: ResumeRequest;
  resumePath?: string;
  checkpointVersionChanged: boolean;
  recordedCheckpoint?: 'compatible' | 'incompatible';
  /** The journal's record that the start goes on with. */
  adopted?: DownloadTargetRecord;
  /** A paused task that still had to find its checkpoint goes on. */
  isContinued: boolean;
  directoryIdentity?: string;
}

/**
 * Within one turn of the event loop a folder keeps the stamp that was first taken, even if it is
 * replaced meanwhile.
 */
const stampOnce = rememberForTurn(directoryStamp);

/** As far as one can tell. */
export function isOfContent({ size, sha }: DownloadTargetRecord, info: FullDownloadInfo): boolean {
  const wanted = sha1Of(info);
  // Hashes count only when both are known: a record with an empty `sha` fits any content of the
  // same size.
  return size === info.fileSize && (!sha || !wanted || sha === wanted);
}

/** Decides before the target is known. Throws where nobody can be sure that the files are the task's own. */
export function decideResume(request: ResumeRequest): ResumeDecision {
  const { owner, directory, info, allowOverwrite, journal, previous, sameSource } = request;
  const sha = sha1Of(info);
  // A record for another folder is left out of account here, as if there were none.
  const recorded =
    journal?.record && samePath(path.dirname(journal.record.targetPath), directory)
      ? journal.record
      : undefined;
  const isContinued = Boolean(previous?.paused && sameSource && previous.requireExistingCheckpoint);
  // Permission to overwrite rules adoption out. So does a previous task, unless it is the paused
  // one that goes on at the very path of the record.
  const mayAdopt =
    !allowOverwrite &&
    (!previous || (isContinued && recorded && samePath(previous.targetPath, recorded.targetPath)));
  const adopted = mayAdopt ? recorded : undefined;
  // The adopted record's path goes first, then the one asked for, then that of the paused task. An
  // empty `resumePath` in the request counts as none.
  const resumePath =
    adopted?.targetPath ?? (request.resumePath || (isContinued ? previous?.targetPath : undefined));
  const version = adopted?.checkpointVersion ?? request.checkpointVersion;

  // Another download has got the name, which was free: nothing had come of this one.
  if (resumePath && journal?.isOwnedByAnother(resumePath)) {
    // Record, previous task and path are all cleared, so the second pass has no `resumePath` and
    // can't come back here. If a checkpoint is required, that pass ends in `checkpointLost`.
    const afresh = { ...request, journal: { ...journal, record: undefined } };
    return decideResume({
      ...afresh,
      previous: undefined,
      resumePath: undefined,
      checkpointVersion: undefined,
    });
  }
  if (adopted && !isOfContent(adopted, info)) throw checkpointLost();

  const versionOf = (content: string) =>
    resumePath && checkpointVersionOf(owner, resumePath, info.fileSize, content);
  // The version is derived from owner, path, size and hash, so a change in one of them shows here.
  // With a previous task it isn't compared.
  const checkpointVersionChanged = Boolean(
    !previous && resumePath && version && version !== versionOf(sha ?? ''),
  );
  // A version that equals the one for an empty hash comes from a run that didn't know the hash
  // yet.
  const hasNoSha = !sha || (version !== undefined && version === versionOf(''));
  if (request.requireExistingCheckpoint && (!resumePath || !version || checkpointVersionChanged))
    throw checkpointLost();

  // Checked even when the record isn't adopted: the path may be the same while another folder now
  // lies there.
  if (!allowOverwrite && recorded?.directoryIdentity)
    assertDirectoryStamp(directory, recorded.directoryIdentity);
  return {
    request,
    resumePath,
    checkpointVersionChanged,
    recordedCheckpoint: recordedCheckpoint(),
    adopted,
    isContinued,
    directoryIdentity: journal && stampOnce(directory),
  };

  // An adopted record is compatible only with a folder identity, a known and equal hash and the
  // same block size: 2 MiB then and 4 MiB now gives `incompatible`. Undefined means that no
  // earlier checkpoint is expected.
  function recordedCheckpoint(): ResumeDecision['recordedCheckpoint'] {
    if (adopted) {
      const isSame = adopted.directoryIdentity && sha && adopted.sha === sha;
      return isSame && adopted.blockSize === info.blockSize ? 'compatible' : 'incompatible';
    }
    if (isContinued) return 'compatible';
    return journal && !allowOverwrite && !previous && resumePath && hasNoSha ? 'incompatible' : undefined;
  }
}

type Resumed = Pick<
  DownloadRecord,
  | 'originalStamp'
  | 'noteTarget'
  | 'recordedDestination'
  | 'keepCheckpoint'
  | 'requireExistingCheckpoint'
  | 'checkpointToDiscard'
  | 'targetSaved'
  | 'saveTargetAfterCleanup'
>;

/** What the decision means for the task, now that its target is known. Notes the target down in the journal. */
export function settleResume(
  decision: ResumeDecision,
  target: DownloadTarget,
  cleanups: DestinationCleanups,
): Resumed {
  const { request, adopted, recordedCheckpoint, isContinued, directoryIdentity } = decision;
  const { owner, directory, info, journal, previous, sameSource } = request;
  const mayHaveCheckpoint = recordedCheckpoint !== undefined || request.requireExistingCheckpoint;
  // A file at the target's own name rules this out, so the disk is searched for a checkpoint only
  // when there is none.
  const hasCheckpoint =
    mayHaveCheckpoint && !target.previousFile && hasCheckpointFiles(directory, target.filename);
  // Where nothing has come of the earlier run, nothing is lost by a new beginning.
  const isRequired =
    request.requireExistingCheckpoint && (hasCheckpoint || target.previousFile !== undefined);
  if (isRequired && !(target.reuseTarget && target.keepCheckpoint)) throw checkpointLost();

  const work = adopted?.checkpointWork;
  const isOrphaned = recordedCheckpoint !== undefined && hasCheckpoint;
  // Blocks loaded while the hash was unknown can't be matched to this content. They are given up
  // only if no work on them is under way and nobody requires them.
  const checkpointToDiscard =
    isOrphaned && !work && !isRequired && adopted?.sha === ''
      ? listCheckpointFiles(directory, target.filename)
      : undefined;
  // A checkpoint that is neither kept nor given up stops the start, except where its archiving had
  // already begun.
  if (isOrphaned && !target.keepCheckpoint && !checkpointToDiscard && work?.kind !== 'archive')
    throw checkpointInTheWay();

  const recordedDestination =
    adopted?.directoryIdentity && journal
      ? { target: adopted, journal, allowRestart: !isRequired }
      : undefined;
  const requireExistingCheckpoint = isRequired || isContinued || isOrphaned || work?.kind === 'publish';

  // An adopted record stays as it is while its file or checkpoint is there, so that its
  // `checkpointWork` isn't lost.
  const isNews =
    !adopted || (!target.previousFile && !isOrphaned) || checkpointToDiscard || work?.kind === 'archive';
  const originalStamp = request.allowOverwrite ? stampOfOriginal(target, journal) : undefined;
  const takeTarget = (targetPath = target.targetPath): DownloadTargetRecord => {
    const sha = sha1Of(info) ?? '';
    const record: DownloadTargetRecord = {
      targetPath,
      size: info.fileSize,
      sha,
      blockSize: info.blockSize,
      checkpointVersion: checkpointVersionOf(owner, targetPath, info.fileSize, sha),
      directoryIdentity,
      originalStamp,
    };
    // The object answered below is the same one, so later steps see the new record and not the
    // adopted one.
    if (recordedDestination) recordedDestination.target = record;
    return record;
  };
  // The new record carries no `checkpointWork`. Saved before the old files are dealt with, it
  // would wipe out the note of what remains to be done.
  const mustWait =
    checkpointToDiscard ||
    work ||
    target.resetCheckpoint ||
    cleanups.at(target.targetPath) ||
    (previous && !sameSource && samePath(previous.targetPath, target.targetPath));
  return {
    originalStamp,
    noteTarget: targetPath => journal?.save(takeTarget(targetPath)),
    recordedDestination,
    keepCheckpoint: Boolean(target.keepCheckpoint) && !recordedCheckpoint && !requireExistingCheckpoint,
    requireExistingCheckpoint,
    checkpointToDiscard,
    targetSaved: isNews && !mustWait ? journal?.saveInTurn(takeTarget()) : undefined,
    saveTargetAfterCleanup: isNews && mustWait ? () => journal?.save(takeTarget()) : undefined,
  };
}

/** An earlier run may have replaced the file already. */
function stampOfOriginal(
  { reuseTarget, targetPath, previousFile }: DownloadTarget,
  journal: DownloadTargetJournal | undefined,
): string | undefined {
  const before = journal?.record;
  if (reuseTarget && before?.originalStamp && samePath(before.targetPath, targetPath))
    return before.originalStamp;
  return previousFile && fullFileStamp(previousFile);
}
