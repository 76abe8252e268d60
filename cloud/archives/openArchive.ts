import { open } from 'node:fs/promises';
import type { Archive } from './Archive';
import { open7z } from './open7z';
import { openRar } from './openRar';
import { openZip } from './openZip';

/** By its content: whoever names a file may be wrong. */
export async function openArchive(path: string): Promise<Archive> {
  const file = await open(path);
  const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0).finally(() => file.close());
  const beginning = buffer.toString('latin1');
  if (beginning === 'Rar!') return openRar(path);
  return beginning === '7z\xbc\xaf' ? open7z(path) : openZip(path);
}
