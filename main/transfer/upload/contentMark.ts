import { stat } from 'node:fs/promises';
import type { FileVersion } from '../../../engine';

/** Another one after each change of the file. Nothing for a file that can't be looked at. */
export async function contentMark(file: string): Promise<string | undefined> {
  const found = await stat(file, { bigint: true }).catch(() => undefined);
  return found && markOf(found);
}

/** A deleted file hasn't changed. */
export async function hasOtherMark(file: string, mark: string): Promise<boolean> {
  return ![undefined, mark].includes(await contentMark(file));
}

export const markOf = ({ size, mtimeNs, ctimeNs }: FileVersion) => `${size}:${mtimeNs}:${ctimeNs}`;
