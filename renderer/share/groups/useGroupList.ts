import { useRetries } from '../../foundation/network/useRetries';
import { useIsActivePage } from '../../foundation/page/activePage';
import { useAppSelector } from '../../foundation/store/appState';
import { useShareDir } from './useShareDir';

/** The account's groups as a page or a dialog lists them. What fails to load is asked for again by itself. */
export function useGroupList(isShown = true) {
  const list = useAppSelector(state => state.shareDir);
  const { loadShareDirs } = useShareDir();
  const state = list.loading ? 'other' : list.error === undefined ? 'done' : 'failed';
  const isActive = useIsActivePage();
  useRetries(isShown && isActive ? state : 'other', loadShareDirs.run);
  return list;
}
