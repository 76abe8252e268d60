/*
 * Turns the finished data file of a checkpoint into the target, by a hard link where the volume
 * has them and otherwise by a copy that a later run can go on with. The intent is saved in the
 * journal before the files are touched, so `publishCheckpoint` first looks for `publish` work that
 * was begun earlier. A link is tried only while no copy has begun; `publishCopy` copies, has the
 * result checked and compares its stamp. Both ways end in `archiveCheckpoint`, which is given the
 * stamp of the published file.
 */
import { type BigIntStats, constants, linkSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { onlyOrdinaryFile } from '../../../engine';
import { archiveCheckpoint, checkpointStamps } from './archiveCheckpoint';
import { checkpointInTheWay, lookAt, targetChanged, targetChangedInCheck } from './checkpointFiles';
import type { CheckpointFile, CheckpointInspection, DownloadRecord } from './DownloadRecord';
import { fileStamp, fullFileStamp, sameFileMark } from './fileMarks';
import { readFully, readSeenFile } from './readSeenFile';
import { isOwnCopy, saveCheckpointWork } from './recordedDestination';
import type { CheckpointStamps, CheckpointWork } from './targetRecords';

type PublishWork = Extract<CheckpointWork, { kind: 'publish' }>;

interface Options {
  signal: AbortSignal;
  /** Checks the target once it is a copy, and answers what it has checked. */
  checkCopy(): Promise<BigIntStats>;
  /** Bytes copied so far. */
  onProgress(bytes: number): void;
}

/** Makes the target of a checkpoint that has every block. Its data file has passed the check as `verified`. */
export async function publishCheckpoint(
  record: DownloadRecord,
  checkpoint: CheckpointInspection,
  verified: BigIntStats,
  options: Options,
): Promise<void> {
  const [data] = checkpoint.files;
  if (!sameFileMark(data.version, verified)) throw checkpointInTheWay();
  const files = checkpointStamps(record, checkpoint.files);
  const begun = record.recordedDestination?.target.checkpointWork;
  const work: PublishWork = begun?.kind === 'publish' ? begun : { kind: 'publish', files };
  // Stamps saved by an earlier run must equal the present ones, place by place. New work holds
  // `files` itself and so passes.
  if (work.files.some((stamp, at) => stamp !== files[at])) throw checkpointInTheWay();
  if (work !== begun) saveCheckpointWork(record, work);
  let published: BigIntStats | undefined;
  // A saved `copyIdentity`, even an empty one, means that a copy has begun, so no link is tried. A
  // target that exists already makes the link fail with EEXIST, which is thrown on.
  if (work.copyIdentity === undefined && linkTo(record.targetPath, data)) {
    // Both names now lead to one file. It is looked at after the link, as a new link changes the
    // file's ctime.
    published = lookAt(data.filePath);
  } else {
    // Saved before the target is created: if the process ends right after that, `isOwnCopy` still
    // accepts the empty file.
    if (work.copyIdentity === undefined) saveCheckpointWork(record, { ...work, copyIdentity: '' });
    published = await publishCopy(record, data, files, options);
  }
  const publishedStamp = published && fullFileStamp(published);
  if (!publishedStamp) throw checkpointInTheWay();
  archiveCheckpoint(record, files, { publishedStamp });
}

const hasNoLinks = /^(EPERM|ENOTSUP|EOPNOTSUPP|ENOSYS)$/;

/** False on a volume without links. */
function linkTo(target: string, data: CheckpointFile): boolean {
  try {
    linkSync(data.filePath, target);
    return true;
  } catch (error) {
    if (hasNoLinks.test((error as NodeJS.ErrnoException).code ?? '')) return false;
    throw error;
  }
}

async function publishCopy(
  record: DownloadRecord,
  data: CheckpointFile,
  files: CheckpointStamps,
  options: Options,
): Promise<BigIntStats> {
  const copyIdentity = await copyCheckpoint(record, data, files, options);
  const checked = await options.checkCopy();
  // The stamp dates from before the last bytes were written, so this works only while `fileStamp`
  // leaves out what writing changes.
  if (fileStamp(checked) !== copyIdentity) throw targetChangedInCheck();
  return checked;
}

const pieceBytes = 1024 * 1024;

/** Goes on behind what an earlier run has copied, after it has compared it. Answers the copy's stamp. */
async function copyCheckpoint(
  record: DownloadRecord,
  data: CheckpointFile,
  files: CheckpointStamps,
  options: Options,
): Promise<string> {
  const copied = await readSeenFile(data, async source => {
    const before = lookAt(record.targetPath);
    if (before && !isOwnCopy(record, before)) throw targetChanged();
    // Without O_CREAT, a target that has vanished since the look makes `open` fail; with O_EXCL,
    // one that has appeared since does. Neither is replaced unnoticed.
    const access = before ? constants.O_APPEND : constants.O_CREAT | constants.O_EXCL;
    const target = await open(record.targetPath, constants.O_RDWR | onlyOrdinaryFile | access);
    try {
      const { version, stamp } = await identify(target, record.targetPath, before);
      if (version.size > data.version.size) throw targetChanged();
      // Must come before the first byte: with `copyIdentity` still empty, `isOwnCopy` would refuse
      // a half-written file on the next run.
      if (version.size === 0n) saveCheckpointWork(record, { kind: 'publish', files, copyIdentity: stamp });
      await copyBehind(source, target, Number(version.size), Number(data.version.size), options);
      await target.sync();
      return stamp;
    } finally {
      await target.close();
    }
  });
  if (copied === undefined) throw checkpointInTheWay();
  return copied;
}

/**
 * Ties the handle to the path: the file opened, the one now at the path and the one seen before
 * must be the same. A newly made one must still be empty.
 */
async function identify(target: FileHandle, file: string, before: BigIntStats | undefined) {
  const version = await target.stat({ bigint: true });
  const atPath = lookAt(file);
  const stamp = atPath && fileStamp(atPath);
  const isSame = atPath !== undefined && sameFileMark(atPath, version, 'handle');
  const isUntouched = before ? sameFileMark(before, version, 'handle') : version.size === 0n;
  if (!stamp || !isSame || !isUntouched) throw targetChanged();
  return { version, stamp };
}

/**
 * Compares what is there and writes the rest, piece by piece. With 1.5 of 3 MiB copied, the first
 * round only compares, the second compares 0.5 MiB and writes from 1.5 MiB on, and the third
 * writes a whole piece. Progress counts compared bytes too.
 */
async function copyBehind(
  source: FileHandle,
  target: FileHandle,
  copied: number,
  size: number,
  { signal, onProgress }: Options,
): Promise<void> {
  for (let at = 0; at < size; ) {
    signal.throwIfAborted();
    const wanted = Buffer.allocUnsafe(Math.min(pieceBytes, size - at));
    if (!(await readFully(source, wanted, at))) throw checkpointInTheWay();
    const present = Buffer.allocUnsafe(Math.max(0, Math.min(wanted.length, copied - at)));
    const isSame =
      (await readFully(target, present, at)) && present.equals(wanted.subarray(0, present.length));
    if (!isSame) throw targetChanged();
    await writeFully(target, wanted.subarray(present.length), at + present.length);
    at += wanted.length;
    onProgress(at);
  }
}

/**
 * One `write` may take fewer bytes than it was given, so it is repeated for the remainder.
 */
async function writeFully(target: FileHandle, bytes: Buffer, position: number): Promise<void> {
  for (let written = 0; written < bytes.length; ) {
    const { bytesWritten } = await target.write(bytes, written, bytes.length - written, position + written);
    written += bytesWritten;
  }
}
