import { type BigIntStats, realpathSync } from 'node:fs';
import path from 'node:path';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';
import { hasCheckpointFiles, lookAt } from './checkpointFiles';
import { sha1Of } from './checkpointVersion';
import { type DestinationCleanups, sameOwner } from './DestinationCleanups';
import type { DownloadOwner, DownloadRecord, TargetWish } from './DownloadRecord';
import { numberedName, sanitizeFileName } from './localFileName';
import { matchesOriginal } from './overwriteIdentity';
import { pathComparisonKey, samePath } from './pathComparisonKey';

export interface DownloadTarget {
  filename: string;
  targetPath: string;
  /** What is there under this name. */
  previousFile?: BigIntStats;
  /** The task had this target before. */
  reuseTarget?: boolean;
  /** The checkpoint beside it is the task's own. */
  keepCheckpoint?: boolean;
  /** The checkpoint belongs to content that is no longer wanted. */
  resetCheckpoint?: boolean;
  /** The engine may not take it for the earlier task. */
  isolateKey?: boolean;
}

/** A wish, with what an earlier start of the task has left. */
export interface TargetSearch extends TargetWish {
  /** The target that the task had before. */
  resumePath?: string;
  /** The owner's task in this folder. */
  previous?: DownloadRecord;
  /** It loads the same content. */
  sameSource?: boolean;
  checkpointVersionChanged?: boolean;
  emptyFile?: boolean;
  /** What the journal says of the checkpoint beside the resumed target. */
  recordedCheckpoint?: 'compatible' | 'incompatible';
}

/** Finds names that are free, so that no download ever writes over what isn't its own. */
export class DownloadTargets {
  /** Of empty files that are being written. */
  private readonly emptyTargets = new Set<string>();

  constructor(
    private readonly needs: {
      recordsAt: (targetPath: string) => readonly DownloadRecord[];
      cleanups: DestinationCleanups;
    },
  ) {}

  resolveTarget(wish: TargetSearch): DownloadTarget {
    const names = new TargetNames(wish, path => this.isOccupied(path, wish.owner), this.needs.cleanups);
    if (wish.resumePath === undefined) return previousTarget(wish, names) ?? names.firstFree();
    if (wish.emptyFile)
      return names.attempt(resumedName(wish.directory, wish.resumePath), {}) ?? names.firstFree();
    return this.resumedTarget(wish, wish.resumePath, names);
  }

  /** Nobody else gets the target of an empty file while `write` is at work on it. */
  async withEmptyTarget<Answer>(
    wish: TargetSearch,
    write: (target: DownloadTarget & { cleanup?: Promise<boolean> }) => Promise<Answer>,
  ): Promise<Answer> {
    const target = this.resolveTarget({ ...wish, emptyFile: true });
    const key = pathComparisonKey(target.targetPath);
    this.emptyTargets.add(key);
    try {
      return await write({ ...target, cleanup: this.needs.cleanups.at(target.targetPath)?.ready });
    } finally {
      this.emptyTargets.delete(key);
    }
  }

  private isOccupied(targetPath: string, owner?: DownloadOwner): boolean {
    if (this.emptyTargets.has(pathComparisonKey(targetPath))) return true;
    return this.needs.recordsAt(targetPath).some(record => !owner || !sameOwner(record, owner));
  }

  private resumedTarget(wish: TargetSearch, resumePath: string, names: TargetNames): DownloadTarget {
    const { directory, owner, previous, sameSource, recordedCheckpoint } = wish;
    const filename = resumedName(directory, resumePath);
    const targetPath = path.join(directory, filename);
    const cleanup = this.needs.cleanups.at(targetPath);
    if (cleanup && !(owner && sameOwner(cleanup.owner, owner))) throw targetOccupied();
    if (names.isOccupied(targetPath)) throw targetOccupied();

    const isolated = () => names.isolatedFrom([targetPath, previous?.targetPath ?? targetPath]);
    if (!recordedCheckpoint && (cleanup?.blocked || wish.checkpointVersionChanged)) return isolated();
    // What is no file is somebody else's, too, and is found to be so later.
    const acceptAnything = !wish.allowOverwrite;
    const target = names.attempt(filename, { acceptFile: true, acceptAnything, ignoreCheckpoint: true });
    if (!target) throw targetOccupied();
    if (recordedCheckpoint)
      return { ...target, reuseTarget: true, keepCheckpoint: recordedCheckpoint === 'compatible' };

    const isSameTarget = previous?.keepCheckpoint && samePath(previous.targetPath, targetPath);
    if (isSameTarget && previous.paused && !sameSource)
      return cleanup ? isolated() : { ...target, reuseTarget: true, resetCheckpoint: true };
    const keepCheckpoint = !previous || Boolean(isSameTarget && sameSource);
    const isClean = cleanup ? cleanup.discard !== undefined : !hasCheckpointFiles(directory, filename);
    return keepCheckpoint || isClean ? { ...target, reuseTarget: true, keepCheckpoint } : isolated();
  }
}

interface Leniency {
  acceptFile?: boolean;
  acceptAnything?: boolean;
  ignoreCheckpoint?: boolean;
  /** Not even a name that is about to be free. */
  strict?: boolean;
}

/** The names of one folder, as one task may use them. */
class TargetNames {
  /** Not in use, and yet not to be taken. */
  private readonly avoided: Set<string>;

  constructor(
    private readonly wish: TargetSearch,
    private readonly isTaken: (targetPath: string) => boolean,
    private readonly cleanups: DestinationCleanups,
  ) {
    this.avoided = new Set(wish.avoided?.map(file => pathComparisonKey(file)));
  }

  isOccupied(targetPath: string): boolean {
    return this.avoided.has(pathComparisonKey(targetPath)) || this.isTaken(targetPath);
  }

  /** Nothing when the name can't be had. */
  attempt(filename: string, leniency: Leniency): DownloadTarget | undefined {
    const { acceptFile, acceptAnything, ignoreCheckpoint, strict } = leniency;
    const { directory, emptyFile, welcomeSize } = this.wish;
    const targetPath = path.join(directory, filename);
    const cleanup = this.cleanups.at(targetPath);
    if (this.isOccupied(targetPath) || (cleanup && (strict || cleanup.blocked))) return undefined;
    const hasCheckpoint = () =>
      cleanup ? !cleanup.discard : hasCheckpointFiles(directory, filename, emptyFile);
    if (!ignoreCheckpoint && hasCheckpoint()) return undefined;
    const previousFile = lookAt(targetPath);
    // An empty file that is there is the wanted one already.
    const size = emptyFile ? 0 : welcomeSize;
    const isWelcome = acceptFile || (size !== undefined && previousFile?.size === BigInt(size));
    if (previousFile && !acceptAnything && !(isWelcome && previousFile.isFile())) return undefined;
    return { filename, targetPath, previousFile };
  }

  firstFree(): DownloadTarget {
    const acceptFile = this.wish.allowOverwrite && !this.wish.previous;
    return this.attempt(sanitizeFileName(this.wish.name), { acceptFile }) ?? this.firstNumbered({});
  }

  /** A name of its own for a task that can't go on where it was. */
  isolatedFrom(targetPaths: string[]): DownloadTarget {
    for (const targetPath of targetPaths) this.avoided.add(pathComparisonKey(targetPath));
    return { ...this.firstNumbered({ strict: true }), isolateKey: true };
  }

  private firstNumbered(leniency: Leniency): DownloadTarget {
    const name = sanitizeFileName(this.wish.name);
    for (let number = 1; ; number++) {
      const target = this.attempt(numberedName(name, number), leniency);
      if (target) return target;
    }
  }
}

/** Where the same content was being loaded to, as long as nothing else has come there. */
function previousTarget(
  { previous, sameSource, allowOverwrite }: TargetSearch,
  names: TargetNames,
): DownloadTarget | undefined {
  if (!previous || !sameSource || !sha1Of(previous.createParams.downloadInfo)) return undefined;
  const { keepCheckpoint } = previous;
  const filename = path.basename(previous.targetPath);
  const target = names.attempt(filename, { acceptFile: true, ignoreCheckpoint: keepCheckpoint });
  if (!target) return undefined;
  const isFree = !target.previousFile || (allowOverwrite && matchesOriginal(previous, target.previousFile));
  return isFree ? { ...target, keepCheckpoint } : undefined;
}

function resumedName(directory: string, resumePath: string): string {
  const name = path.basename(resumePath);
  if (
    !path.isAbsolute(resumePath) ||
    !isSameFolder(path.dirname(resumePath), directory) ||
    sanitizeFileName(name) !== name
  )
    throw new DownloadTargetError('target/bad-path', TransferErrorCode.TARGET_INVALID);
  return name;
}

function isSameFolder(folder: string, directory: string): boolean {
  try {
    return samePath(realpathSync.native(folder), directory);
  } catch {
    return false;
  }
}

export const targetOccupied = () =>
  new DownloadTargetError('target/occupied', TransferErrorCode.TARGET_OCCUPIED);
