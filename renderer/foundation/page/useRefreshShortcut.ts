import { useEffect, useEffectEvent } from 'react';
import { channels } from '../../../bridge/channels';
import { usePlatform } from '../platform/usePlatform';
import { useIsActivePage } from './activePage';
import { flashList } from './flashList';
import { allowRefreshNow, isRefreshKey } from './refreshGate';

interface RefreshOptions {
  enabled?: boolean;
  /** What blinks; the main area when absent. */
  flashSelector?: string;
}

const isEditable = (element: Element | null) =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches('input, textarea'));

/** Refreshes the page on screen by its keys and by the button of the tab strip. */
export function useRefreshShortcut(
  onRefresh: () => void,
  { enabled = true, flashSelector }: RefreshOptions = {},
): void {
  const { ipc } = usePlatform();
  const acts = useIsActivePage() && enabled;
  const refresh = useEffectEvent(() => {
    if (!allowRefreshNow()) return;
    flashList(flashSelector);
    onRefresh();
  });

  useEffect(() => {
    if (!acts) return;
    const press = (event: KeyboardEvent) => {
      if (!isRefreshKey(event) || isEditable(document.activeElement)) return;
      event.preventDefault();
      refresh();
    };
    const stop = ipc.on(channels.tab.refresh, () => refresh());
    document.addEventListener('keydown', press);
    return () => {
      stop();
      document.removeEventListener('keydown', press);
    };
  }, [acts, ipc]);
}
