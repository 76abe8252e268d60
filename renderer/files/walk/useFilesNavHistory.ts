import { useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { useLocation, useNavigate, useNavigationType } from 'react-router';
import type { DirPathEntry } from '../../drive/records';

export interface FilesNavEntry<Archive> {
  dirPath: readonly DirPathEntry[];
  archive: Archive | null;
}

/** Lets Back and Forward go through the folders that were open on the page. */
export function useFilesNavHistory<Archive = unknown>(onRestore: (entry: FilesNavEntry<Archive>) => void) {
  const { key, state, pathname } = useLocation();
  const navigate = useNavigate();
  const isReturn = useNavigationType() === 'POP';

  const isMounted = useRef(false);

  const restore = useEffectEvent(() => {
    // Any other entry was written below a moment ago.
    const isNews = isReturn || !isMounted.current;
    isMounted.current = true;
    if (isNews && state?.filesNav) onRestore(state.filesNav);
  });
  useEffect(() => restore(), [key]);

  return useMemo(() => {
    const write = (replace: boolean) => (dirPath: readonly DirPathEntry[], archive: Archive | null) =>
      void navigate(pathname, { replace, state: { filesNav: { dirPath, archive } } });
    return { push: write(false), replace: write(true) };
  }, [navigate, pathname]);
}
