import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation } from 'react-router';
import type { DirPathEntry } from '../../drive/records';
import { useFilesNavHistory } from '../../files/walk/useFilesNavHistory';
import { useShareDir } from './useShareDir';

const wayTo = (path: readonly DirPathEntry[]) => path.map(({ key }) => key).join('/');

/**
 * Back and Forward go through the groups and their folders that were open on the page. The path leads to the open one,
 * and is empty while the groups themselves are listed.
 */
export function useGroupHistory(
  path: readonly DirPathEntry[],
  openNamed: (path: readonly DirPathEntry[]) => Promise<void>,
): void {
  const { state } = useLocation();
  const { jumpToPathIndex, exitDetail } = useShareDir();
  const way = wayTo(path);

  const history = useFilesNavHistory(({ dirPath }) => {
    const wanted = wayTo(dirPath);
    if (wanted === way) return;
    if (!wanted) exitDetail();
    else if (way.startsWith(`${wanted}/`)) void jumpToPathIndex.run(dirPath.length - 1).catch(() => {});
    else void openNamed(dirPath).catch(() => {});
  });

  const noticed = useRef<string>(undefined);
  const note = useEffectEvent(() => {
    const noted = state?.filesNav?.dirPath;
    const isStep = noticed.current !== undefined;
    noticed.current = way;
    // Somebody was sent here, to a group that is still being looked for. Another one may be open from before.
    if (!noted && !isStep && state?.groupPath && way !== wayTo(state.groupPath)) return;
    if (!noted) history.replace(path, null);
    else if (isStep && wayTo(noted) !== way) history.push(path, null);
  });
  useEffect(() => note(), [way]);
}
