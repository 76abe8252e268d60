import path from 'node:path';
import { Refusal } from '../refusal';

const forbidden = /[\\:*?/"<>|]/;
const isFolderSign = (name: string) => name === '.' || name === '..';

export function checkName(name: string): void {
  if (!name || isFolderSign(name) || forbidden.test(name)) throw new Refusal(1088);
  if (name.length > 255) throw new Refusal(1080);
}

/** A name that no user has typed, as the drive takes it; with room for a number. */
export function fittingName(name: string): string {
  const { name: stem, ext } = path.posix.parse(name.replace(/[\\:*?/"<>|\p{Cc}]/gu, '_'));
  const fitting = stem.slice(0, 200) + ext.slice(0, 50);
  return !fitting || isFolderSign(fitting) ? '_' : fitting;
}
