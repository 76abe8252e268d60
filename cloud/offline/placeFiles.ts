import { fittingName } from '../store/nodeName';
import type { OfflineTask } from '../store/OfflineTable';
import type { Store } from '../store/Store';
import type { FetchedFile } from './fetchTask';

/** The folder that the service makes for those who chose none. */
export const ownFolder = '离线下载';

/** Puts all files into the drive, or none. Answers the key of a single one. */
export function placeFiles({ uid, parent }: OfflineTask, files: FetchedFile[], store: Store): string {
  const { accounts, blobs, drive, clock } = store;
  const created = clock.now();
  const folderIn = (above: string, name: string) => drive.createFolder(uid, above, name).key;
  return store.whole(() => {
    const target = parent || folderIn(accounts.get(uid)!.main, ownFolder);
    // The folder of a torrent, in which all its files lie, is always a new one.
    const [dir] = files[0]!.path.length > 1 ? files[0]!.path : [];
    const top = dir === undefined ? target : folderIn(target, drive.freeName(target, fittingName(dir), true));
    const placed = files.map(({ path, draft, sha, size }) => {
      // Not before: a content that is there goes when its only file does.
      blobs.keep(draft, sha);
      const names = path.slice(dir === undefined ? 0 : 1).map(fittingName);
      const name = names.pop()!;
      const file = { parent: names.reduce(folderIn, top), name, sha, size, replaces: 0, created } as const;
      return drive.place(uid, file).key;
    });
    return dir === undefined ? placed[0]! : '';
  });
}
