import { useRef } from 'react';
import type { DirPathEntry } from '../../drive/records';

/** The folder that the user has just come out of, by its key. */
export function useLeftFolder(path: readonly DirPathEntry[]): string | undefined {
  const last = useRef({ path, left: undefined as string | undefined });
  const before = last.current.path;
  const openKey = path.at(-1)?.key;
  if (openKey !== before.at(-1)?.key) {
    const place = before.findIndex(({ key }) => key === openKey);
    last.current = { path, left: place < 0 ? undefined : before[place + 1]?.key };
  }
  return last.current.left;
}
