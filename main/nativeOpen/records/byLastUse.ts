import { lstatSync } from 'node:fs';
import path from 'node:path';
import type { EditSessionRecord } from './sessionRecord';

type Copy = EditSessionRecord & { uuid: string };

/** Those opened or saved last come first. */
export function byLastUse<Each extends Copy>(rootDir: string, copies: Each[]): Each[] {
  const usedAt = ({ uuid, localName, openedAt = 0 }: Copy) => {
    const changedAt = lstatSync(path.join(rootDir, uuid, localName), { throwIfNoEntry: false })?.mtimeMs;
    return Math.max(openedAt, changedAt ?? 0);
  };
  return copies
    .map(copy => ({ copy, usedAt: usedAt(copy) }))
    .toSorted((a, b) => b.usedAt - a.usedAt)
    .map(({ copy }) => copy);
}
