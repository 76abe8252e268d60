import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Dice } from './Dice';

const kibibyte = 1024;
const oddParts = ['照片', '100%', 'a#b', '🌊', ' two  spaces', 'ends in dots..', "it's", 'été'];

/** Writes a large file, or a folder with many small ones. No name is there twice: a row tells its file by it. */
export function makeThing(folder: string, number: number, dice: Dice): string {
  const name = `${number} ${dice.pick(oddParts)}`;
  const top = path.join(folder, name);
  const fill = (file: string, size: number) => writeFileSync(file, randomBytes(size));
  if (!dice.below(4)) {
    fill(`${top}.bin`, dice.between(1, 24 * kibibyte) * kibibyte);
    return `${name}.bin`;
  }
  mkdirSync(path.join(top, `${number} empty`), { recursive: true });
  const count = dice.pick([5, 60, 600]);
  for (let at = 0; at < count; at++) {
    const below = path.join(top, `${number}-${at % 3} ${oddParts[at % 3]}`);
    mkdirSync(below, { recursive: true });
    fill(path.join(below, `${name} ${at}.txt`), dice.below(40) * kibibyte);
  }
  if (dice.below(2)) fill(path.join(top, `${number} large.bin`), dice.between(1, 12 * kibibyte) * kibibyte);
  return name;
}
