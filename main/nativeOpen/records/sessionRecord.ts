import type { EditSource, EditTarget, EditTurn } from '../../../common/nativeOpen';
import { isCopyId, isPlainFileName, isSha1 } from './editNames';
import { editTargetOf, isNativeEditTarget } from './editTargets';
import { type FileVersion, isFileVersion } from './fileVersion';

/** A save in a retired copy. */
export interface KeptSave {
  sha1?: string;
  version: FileVersion | null;
}

/** What belongs to a work folder: the cloud file, and how much of its copy is known. */
export interface EditSessionRecord extends EditTarget {
  /** Name of the work file. */
  localName: string;
  source?: EditSource;
  /** Of the content last handed over for upload, at first of the cloud's. */
  baselineSha1?: string;
  /** The version of the cloud file that the copy continues: as it came, or as it was last sent. */
  cloudVersion?: number;
  /** The baselines before that one, as long as only contents tell what the copy continues. */
  earlierSha1s?: string[];
  /** The cloud file beside which this copy is to get one of its own: a newer copy has taken that one over. */
  besideOf?: string;
  /** The last question for a save. To the service, all saves to one cloud file are one upload. */
  turn?: EditTurn;
  /** The work file when it was last known to be the baseline. */
  version: FileVersion | null;
  /** The snapshot with which the baseline was handed over. */
  frozenBackupId?: string;
  /** When an editor last got the copy. */
  openedAt?: number;
  retiredAt?: number;
  /** The last save in a retired copy that was sent again, or told to its user; at first the baseline. */
  kept?: KeptSave;
  /** The snapshot that a retired copy keeps. */
  retainedBackupId?: string;
}

/** Strictly, a record whose last fields are damaged is none: a copy could go that should stay. */
export function toSessionRecord(value: unknown, isStrict = false): EditSessionRecord | undefined {
  const { fileName, localName, source, baselineSha1, cloudVersion, earlierSha1s, version } = Object(value);
  const { besideOf, turn, frozenBackupId, openedAt, retiredAt, kept, retainedBackupId } = Object(value);
  if (
    !isNativeEditTarget(value) ||
    !isCloudFileName(fileName) ||
    !isPlainFileName(localName) ||
    !(version === null || isFileVersion(version))
  )
    return undefined;
  const isDamaged =
    (retiredAt !== undefined && !Number.isFinite(retiredAt)) ||
    (retainedBackupId !== undefined && !isCopyId(retainedBackupId));
  if (isStrict && isDamaged) return undefined;
  return {
    ...editTargetOf(value),
    localName,
    version,
    ...(['drive', 'safe-box'].includes(source) && { source }),
    ...(isSha1(baselineSha1) && { baselineSha1 }),
    ...(Number.isFinite(cloudVersion) && { cloudVersion }),
    ...(Array.isArray(earlierSha1s) && { earlierSha1s: earlierSha1s.filter(isSha1) }),
    ...(typeof besideOf === 'string' && { besideOf }),
    ...(typeof turn?.id === 'string' && Number.isFinite(turn.at) && { turn }),
    ...(isCopyId(frozenBackupId) && { frozenBackupId }),
    ...(Number.isFinite(openedAt) && { openedAt }),
    ...(Number.isFinite(retiredAt) && { retiredAt }),
    ...(kept && (kept.version === null || isFileVersion(kept.version)) && { kept }),
    ...(isCopyId(retainedBackupId) && { retainedBackupId }),
  };
}

export const isCloudFileName = (name: unknown): name is string =>
  typeof name === 'string' && name !== '' && !name.includes('\0');
