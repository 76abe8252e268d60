import type { DiskItem } from '../../../common/diskItem';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import { toDiskItem } from '../api/toDiskItem';
import { ListingCollector } from './ListingCollector';

const log = createLogger('disk');

export const pageSize = 500;
const restartsAfterOverflow = 2;
const mostEmptyPages = 10;

export interface DirPageSeen {
  /** What this page has brought, with all that the service tells of it. */
  page: DiskItem[];
  listing: ListingCollector;
  isLast: boolean;
}

interface WholeDirRequest {
  dirKey: string;
  dirName?: string;
  getAbstractUrl?: boolean;
  firstPageSize?: number;
  /** Can end the listing early: by answering true, or with an error. */
  onPage?(seen: DirPageSeen): boolean;
  /** With what was read before entries left the folder. */
  onOverflow?(listing: ListingCollector): void;
}

export interface WholeDir {
  listing: ListingCollector;
  /** The service's name for this state of the folder. */
  version: string;
}

export const isOverflow = (error: unknown): boolean =>
  error instanceof DiskError && error.code === 'disk/list_overflow';

/** Reads a folder page by page. It begins anew when entries leave the folder meanwhile. */
export async function listWholeDir(
  api: Pick<DiskApi, 'listDirIncremental'>,
  { firstPageSize = pageSize, onPage, onOverflow, ...folder }: WholeDirRequest,
): Promise<WholeDir> {
  let count = firstPageSize;
  for (let attempt = 0; attempt <= restartsAfterOverflow; attempt++) {
    const listing = new ListingCollector();
    let emptyPages = 0;
    for (let version = ''; ; ) {
      const answer = await api.listDirIncremental({ ...folder, localVersion: version, loadType: 1, count });
      if (answer.overflowFlag) {
        onOverflow?.(listing);
        break;
      }
      count = pageSize;
      const page = answer.addItems;
      const isOtherPage = answer.serverVersion !== version;
      version = answer.serverVersion;
      // The next ones may bring something all the same.
      if (!page.length && !answer.finishFlag && isOtherPage && ++emptyPages <= mostEmptyPages) continue;
      const isStuck = listing.add(page.map(toDiskItem)) === 0 && !answer.finishFlag;
      if (isStuck)
        log.warn(`[DiskListLoader] fetchFull 提前终止 dirKey=${folder.dirKey}（无进展），以已拉取内容为准`);
      const isLast = answer.finishFlag || isStuck;
      if (onPage?.({ page, listing, isLast }) || isLast) return { listing, version };
    }
  }
  log.warn('[DiskListLoader] Directory changed during a full load');
  throw new DiskError({ code: 'disk/list_overflow', message: translate('目录正在变化，请稍后重试') });
}
