import { useRef } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { useArchiveBrowser } from '../../../archive/useArchiveBrowser';
import type { ArchiveWalk } from '../../../files/archive/useArchiveWalk';
import { useSafeBox } from '../../service/useSafeBox';
import type { OpenBoxFolder } from './useOpenBoxFolder';

interface BoxArchiveWalk extends ArchiveWalk {
  open: (archive: DiskItem) => void;
  /** The key of the archive that was left last. */
  leftArchive?: string;
}

/** An archive of the box in the place of its folder. No history leads back into it: that would keep the names. */
export function useBoxArchive({ path, place, jumpTo }: OpenBoxFolder): BoxArchiveWalk {
  const { getLink } = useSafeBox();
  const browser = useArchiveBrowser({
    async downloadSourceProvider(archive) {
      const link = await getLink.runOrThrow(archive);
      return link && { url: link.downloadUrl, sha: link.fileSha1, cookie: link.cookie };
    },
  });
  const last = useRef<string>(undefined);
  if (browser.archiveItem) last.current = browser.archiveItem.key;
  return {
    browser,
    path,
    target: place,
    leftArchive: last.current,
    open: browser.openArchive,
    enter: browser.enterDir,
    jumpTo: browser.jumpTo,
    leave(index = path.length - 1) {
      browser.exitArchive();
      jumpTo(index);
    },
  };
}
