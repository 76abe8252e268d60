import type { Store } from '../store/Store';
import { folderAt, type Top } from './folderAt';
import { kindEntries } from './kindEntries';

export interface Filling {
  files: number;
  folders: number;
  /** Of the files' names, without the dot. */
  ending: string;
  /** One real file of every kind, too. */
  kinds: boolean;
}

/** So many files and folders below the path, which begins at the top folder. Answers the folder's key. */
export function fillFolder(
  top: Top,
  path: string,
  { files, folders, ending, kinds }: Filling,
  store: Store,
): string {
  const { drive, blobs, nodes, clock } = store;
  const folder = folderAt(top, path, store);

  // The files share one content. Their times lie a second apart, so that their order by time is clear.
  const content = 'Harbel\n';
  const sha = blobs.add(content);
  const now = clock.now();
  const numbers = (count: number) => Array.from({ length: count }, (_, at) => at + 1);
  const entries = [
    ...numbers(folders).map(number => ({
      name: `文件夹 ${number}`,
      is_dir: 1 as const,
      time: now - number * 1000,
    })),
    ...numbers(files).map(number => ({
      name: `文件 ${number}.${ending}`,
      is_dir: 0 as const,
      sha,
      size: content.length,
      time: now - number * 1000,
    })),
    ...(kinds ? kindEntries(blobs).map((entry, at) => ({ ...entry, time: now - at * 1000 })) : []),
  ];
  drive.addAll(
    top.uid,
    folder,
    entries
      .filter(({ name }) => !nodes.childNamed(folder, name))
      .map(({ time, ...entry }) => ({ ...entry, created: time, modified: time })),
  );
  return folder;
}
