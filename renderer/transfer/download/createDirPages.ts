import type { DiskDownloadService } from '../../drive/services/DiskDownloadService';
import type { DiskService } from '../../drive/services/DiskService';
import type { DirPages } from './records';

/** Pages of folders of the drive, and of those behind share links. */
export const createDirPages = (
  drive: Pick<DiskService, 'listDirPage'>,
  shares: Pick<DiskDownloadService, 'listShareDirPage'>,
): DirPages => ({
  async listDir({ dirKey, localVersion, count, source, dirName }) {
    if (source?.type !== 'protocol') return drive.listDirPage(dirKey, localVersion, count, dirName);
    // Shares have no versions: what is read next is told by its place.
    const start = Number(localVersion) || 0;
    const { shareKey } = source.context;
    const page = await shares.listShareDirPage({ dirKey, dirName, shareKey, start, count });
    return { items: page.items, hasMore: page.hasMore, nextVersion: `${page.nextOffset}`, overflow: false };
  },
});
