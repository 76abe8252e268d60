import type { ReactNode } from 'react';
import { Navigate } from 'react-router';
import { FilesAllPage } from '../../files/FilesAllPage';
import { onDemand } from '../../foundation/page/onDemand';
import { IndexPage } from '../../home/IndexPage';
import { ComingSoonPlaceholder } from './ComingSoonPlaceholder';

const AlbumPage = onDemand(async () => (await import('../../album/page/AlbumPage')).AlbumPage);
const FilesFavoritePage = onDemand(
  async () => (await import('../../favorites/FilesFavoritePage')).FilesFavoritePage,
);
const FilesRecentPage = onDemand(async () => (await import('../../home/FilesRecentPage')).FilesRecentPage);
const FilesRecyclePage = onDemand(
  async () => (await import('../../recycle/FilesRecyclePage')).FilesRecyclePage,
);
const FilesSharePage = onDemand(
  async () => (await import('../../share/links/FilesSharePage')).FilesSharePage,
);
const FilesShareDirPage = onDemand(
  async () => (await import('../../share/groups/FilesShareDirPage')).FilesShareDirPage,
);
const NotePage = onDemand(async () => (await import('../../note/page/NotePage')).NotePage);
const FilesSafeBoxPage = onDemand(
  async () => (await import('../../safebox/page/FilesSafeBoxPage')).FilesSafeBoxPage,
);
const SearchResultPage = onDemand(
  async () => (await import('../../search/SearchResultPage')).SearchResultPage,
);
const TransferLayout = onDemand(
  async () => (await import('../../transfer/list/TransferLayout')).TransferLayout,
);

/** Stands outside the frame. */
export const HomeSkeletonPage = onDemand(
  async () => (await import('../../home/skeleton/HomeSkeletonPage')).HomeSkeletonPage,
);

/** Where the main page begins. */
export const startPath = '/';

/**
 * The pages inside the frame, by path. While one loads on demand, its place is empty.
 */
export const framedPages: Record<string, ReactNode> = {
  '/': <IndexPage />,
  '/safe-box': <FilesSafeBoxPage />,
  '/files/all': <FilesAllPage />,
  '/files/recent': <FilesRecentPage />,
  '/files/favorite': <FilesFavoritePage />,
  '/files/share': <FilesSharePage />,
  '/files/share-dir': <FilesShareDirPage />,
  '/files/recycle': <FilesRecyclePage />,
  '/transfer': <TransferLayout />,
  '/team': <ComingSoonPlaceholder name="团队" />,
  '/files/note': <NotePage />,
  '/note': <Navigate replace to="/files/note" />,
  '/album': <AlbumPage />,
  '/feed': <ComingSoonPlaceholder name="动态" />,
  '/search': <SearchResultPage />,
  '/settings': <ComingSoonPlaceholder name="设置" />,
};
