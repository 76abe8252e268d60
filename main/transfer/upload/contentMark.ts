import { stat } from 'node:fs/promises';

/** Another one after each change of the file. Nothing for a file that can't be looked at. */
export async function contentMark(file: string): Promise<string | undefined> {
  const found = await stat(file, { bigint: true }).catch(() => undefined);
  return found && `${found.size}:${found.mtimeNs}:${found.ctimeNs}`;
}
