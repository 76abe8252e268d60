import { useRef } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import type { ArchiveCrumb } from '../../archive/archiveLevels';
import { type ArchiveBrowser, useArchiveBrowser } from '../../archive/useArchiveBrowser';
import type { DecompressTarget } from '../../archive/useDecompression';
import type { DirPathEntry } from '../../drive/records';
import type { ArchiveEntry } from '../../drive/services/archiveTree';
import { useDirectoryStack } from '../walk/useDirectoryStack';
import { useFilesNavHistory } from '../walk/useFilesNavHistory';

/** A folder of an archive, as the history keeps it. */
export interface ArchivePlace {
  item: DiskItem;
  crumbs: readonly ArchiveCrumb[];
}

/** The archive that is open in the place of a folder, and the ways through it and out again. */
export interface ArchiveWalk {
  browser: ArchiveBrowser;
  /** From the top folder to the one that the archive lies in. */
  path: readonly DirPathEntry[];
  /** That last folder, where the path alone doesn't tell what holds it. */
  target?: DecompressTarget;
  enter: (folder: ArchiveEntry) => void;
  jumpTo: (index: number) => void;
  /** To the open folder, or to one above it. */
  leave: (index?: number) => void;
}

/** Archives of the drive. The history leads back into them. */
export function useArchiveWalk() {
  const browser = useArchiveBrowser();
  const { archiveItem: item, crumbs } = browser;
  const { path, jumpTo, replacePath } = useDirectoryStack();
  const history = useFilesNavHistory<ArchivePlace>(({ dirPath, archive }) => {
    if (!archive) {
      browser.exitArchive();
      return;
    }
    replacePath(dirPath);
    browser.restoreSession(archive.item, archive.crumbs);
  });
  const last = useRef(item);
  if (item) last.current = item;

  /** To the open folder, or to one above it. */
  const leave = (index = path.length - 1) => {
    jumpTo(index);
    browser.exitArchive();
    history.push(path.slice(0, index + 1), null);
  };
  return {
    browser,
    path,
    /** The key of the archive that was left last. */
    leftArchive: last.current?.key,
    open(archive: DiskItem): void {
      if (browser.openArchive(archive)) {
        history.push(path, { item: archive, crumbs: [{ name: archive.name, path: '' }] });
      }
    },
    enter(folder: ArchiveEntry): void {
      if (!item || !folder.isDir) return;
      browser.enterDir(folder);
      history.push(path, { item, crumbs: [...crumbs, { name: folder.name, path: folder.path }] });
    },
    jumpTo(index: number): void {
      if (!item) return;
      browser.jumpTo(index);
      history.push(path, { item, crumbs: crumbs.slice(0, index + 1) });
    },
    leave,
  };
}
