/*
 * Turns the text of a journal entry into a target record by parsing it and testing its fields one
 * by one. One field that fails makes the whole record `undefined`; fields that aren't known here
 * pass untested.
 */
import path from 'node:path';
import { isRecord } from '../../../common/isRecord';
import type { DownloadTargetRecord } from './targetRecords';

/** None when the text is not what the journal writes: nobody may guess at a user's file. */
export function readTargetRecord(text: string): DownloadTargetRecord | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isTargetRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

const isText = (value: unknown) => typeof value === 'string';
const isTextOrAbsent = (value: unknown) => value === undefined || isText(value);
/**
 * Keeps out fractions and numbers too large to be exact. A size may be 0, for an empty file, but a
 * block has at least 1 byte.
 */
const isCount = (value: unknown, least: number) => Number.isSafeInteger(value) && (value as number) >= least;

const isTargetRecord = (value: unknown): value is DownloadTargetRecord =>
  isRecord(value) &&
  isTextOrAbsent(value.sourceFileId) &&
  isText(value.targetPath) &&
  path.isAbsolute(value.targetPath as string) &&
  isCount(value.size, 0) &&
  isCount(value.blockSize, 1) &&
  isText(value.sha) &&
  isText(value.checkpointVersion) &&
  isTextOrAbsent(value.directoryIdentity) &&
  isTextOrAbsent(value.originalStamp) &&
  (value.checkpointWork === undefined || isCheckpointWork(value.checkpointWork));

/**
 * Both ends are anchored, so a separator or `..` can't pass and the name can't lead to another
 * folder.
 */
const archiveName = /^\.harbel-download-checkpoint-[A-Za-z0-9]{6}$/;

function isCheckpointWork(work: unknown): boolean {
  if (!isRecord(work) || !isTextOrAbsent(work.copyIdentity)) return false;
  const areStamps = (stamps: unknown) =>
    Array.isArray(stamps) && stamps.length === 3 && stamps.every(stamp => stamp === null || isText(stamp));
  if (!areStamps(work.files)) return false;
  if (work.kind === 'publish') return true;
  // An archive entry names either the published target or a copy, or neither; one with both is
  // refused.
  return (
    work.kind === 'archive' &&
    isText(work.directory) &&
    archiveName.test(work.directory as string) &&
    isText(work.directoryIdentity) &&
    isTextOrAbsent(work.publishedStamp) &&
    !(work.publishedStamp !== undefined && work.copyIdentity !== undefined)
  );
}
