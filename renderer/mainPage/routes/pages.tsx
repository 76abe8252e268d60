import { lazy, type ReactNode } from 'react';
import { Navigate } from 'react-router';
import { FilesAllPage } from '../../files/FilesAllPage';
import { IndexPage } from '../../home/IndexPage';
import { ComingSoonPlaceholder } from './ComingSoonPlaceholder';

const AlbumPage = lazy(async () => ({ default: (await import('../../album/page/AlbumPage')).AlbumPage }));
const FilesFavoritePage = lazy(async () => ({
  default: (await import('../../favorites/FilesFavoritePage')).FilesFavoritePage,
}));
const FilesRecentPage = lazy(async () => ({
  default: (await import('../../home/FilesRecentPage')).FilesRecentPage,
}));
const FilesRecyclePage = lazy(async () => ({
  default: (await import('../../recycle/FilesRecyclePage')).FilesRecyclePage,
}));
const FilesSharePage = lazy(async () => ({
  default: (await import('../../share/links/FilesSharePage')).FilesSharePage,
}));
const FilesShareDirPage = lazy(async () => ({
  default: (await import('../../share/groups/FilesShareDirPage')).FilesShareDirPage,
}));
const SearchResultPage = lazy(async () => ({
  default: (await import('../../search/SearchResultPage')).SearchResultPage,
}));
const TransferLayout = lazy(async () => ({
  default: (await import('../../transfer/list/TransferLayout')).TransferLayout,
}));

/** Stands outside the frame. */
export const HomeSkeletonPage = lazy(async () => ({
  default: (await import('../../home/skeleton/HomeSkeletonPage')).HomeSkeletonPage,
}));

/** Where the main page begins. */
export const startPath = '/';

/**
 * The pages inside the frame, by path. Those that load on demand are made with `lazy`; while one loads, its place is
 * empty.
 */
export const framedPages: Record<string, ReactNode> = {
  '/': <IndexPage />,
  '/safe-box': <ComingSoonPlaceholder name="保险箱" />,
  '/files/all': <FilesAllPage />,
  '/files/recent': <FilesRecentPage />,
  '/files/favorite': <FilesFavoritePage />,
  '/files/share': <FilesSharePage />,
  '/files/share-dir': <FilesShareDirPage />,
  '/files/recycle': <FilesRecyclePage />,
  '/transfer': <TransferLayout />,
  '/team': <ComingSoonPlaceholder name="团队" />,
  '/files/note': <ComingSoonPlaceholder name="笔记" />,
  '/note': <Navigate replace to="/files/note" />,
  '/album': <AlbumPage />,
  '/feed': <ComingSoonPlaceholder name="动态" />,
  '/search': <SearchResultPage />,
  '/settings': <ComingSoonPlaceholder name="设置" />,
};
