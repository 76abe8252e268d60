import { randomBytes } from 'node:crypto';
import { linkSync, renameSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { cutToBytes } from '../../../common/cutToBytes';
import type { FileMark } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import { isStill, lookAt } from './checkpointFiles';
import { mayPass, retryPauseMs, unlinkWithRetry } from './unlinkWithRetry';

const log = createMainLogger('download-service');

export type RemovalOutcome =
  | { state: 'removed' }
  /** It has left the target's name, but lies here. */
  | { state: 'quarantined'; path: string }
  /** Somebody else has written there, so it stays; perhaps under another name. */
  | { state: 'changed'; preservedPath?: string }
  /** It can't be moved. */
  | { state: 'retained' }
  | { state: 'unconfirmed' };

/**
 * Takes a file with the wrong content away. It is moved aside first and looked at there, so that a file that somebody
 * puts in its place at this moment isn't deleted for it.
 */
export async function removeMismatchedOutput(
  file: string,
  verified: FileMark,
  signal?: AbortSignal,
): Promise<RemovalOutcome> {
  const aside = quarantineName(file);
  if (verified.ino === 0n) return { state: 'unconfirmed' };
  try {
    if (lookAt(aside)) return { state: 'unconfirmed' };
    if (!(await moveMismatchedOutput(file, aside, verified, signal))) return { state: 'changed' };
  } catch (error) {
    log.warn(`[download] remove mismatched download failed: ${codeOf(error)}`);
    return signal?.aborted ? { state: 'unconfirmed' } : stateOf(file, verified);
  }
  if (!signal?.aborted && isSameContent(aside, verified)) {
    const isGone = await unlinkWithRetry(aside, 'mismatched download');
    return isGone ? { state: 'removed' } : { state: 'quarantined', path: aside };
  }
  return putBack(aside, file);
}

/** False when it is no longer the file that was checked. */
async function moveMismatchedOutput(
  from: string,
  to: string,
  version: FileMark,
  signal: AbortSignal | undefined,
): Promise<boolean> {
  for (let attempt = 1; ; attempt++) {
    if (!isStill(from, version)) return false;
    try {
      renameSync(from, to);
      return true;
    } catch (error) {
      if (attempt === 3 || !mayPass(codeOf(error))) throw error;
    }
    await wait(retryPauseMs, undefined, { signal });
  }
}

/** The move itself has changed the time of the last change. */
function isSameContent(file: string, verified: FileMark): boolean {
  const fields = ['dev', 'ino', 'birthtimeNs', 'size', 'mtimeNs'] as const;
  try {
    const now = lookAt(file);
    return now?.isFile() === true && fields.every(field => now[field] === verified[field]);
  } catch {
    return false;
  }
}

/** By a link, which never replaces what has come there since. */
async function putBack(aside: string, file: string): Promise<RemovalOutcome> {
  try {
    linkSync(aside, file);
  } catch (error) {
    log.warn(`[download] could not restore moved download output: ${codeOf(error)}`);
    return { state: 'changed', preservedPath: aside };
  }
  await unlinkWithRetry(aside, 'restored download copy');
  return { state: 'changed' };
}

function stateOf(file: string, verified: FileMark): RemovalOutcome {
  try {
    return { state: isStill(file, verified) ? 'retained' : 'changed' };
  } catch {
    return { state: 'unconfirmed' };
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? 'unknown';

/** A name beside the file that nobody else has, and that tells people what it is. */
export function quarantineName(file: string): string {
  const time = new Date().toISOString().replace(/\D/g, '').slice(0, 14);
  const suffix = `.校验失败-${time}-${randomBytes(8).toString('hex')}`;
  const room = 255 - Buffer.byteLength(suffix);
  const { name, ext } = path.parse(file);
  const extension = Buffer.byteLength(ext) < room ? ext : '';
  const stem = cutToBytes(name.replace(/^\.+/, ''), room - Buffer.byteLength(extension));
  return path.join(path.dirname(file), (stem || '_') + suffix + extension);
}
