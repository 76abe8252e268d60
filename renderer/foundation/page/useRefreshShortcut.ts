import { useEffect, useEffectEvent } from 'react';
import { channels } from '../../../bridge/channels';
import { translate } from '../i18n/i18n';
import { usePlatform } from '../platform/usePlatform';
import { useIsActivePage } from './activePage';
import { isPageCovered } from './blockingOverlay';
import { flashList } from './flashList';
import { isTyping } from './isTyping';
import { allowRefreshNow, isRefreshKey } from './refreshGate';
import { usePageKeys } from './usePageKeys';

interface RefreshOptions {
  enabled?: boolean;
  /** What blinks; the main area when absent. */
  flashSelector?: string;
}

export const isEditable = (element: Element | null) =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches('input, textarea'));

/** Refreshes the page on screen by its keys and by the button of the tab strip. Answers the same for its menu. */
export function useRefreshShortcut(
  onRefresh: () => void,
  { enabled = true, flashSelector }: RefreshOptions = {},
) {
  const { ipc } = usePlatform();
  const acts = useIsActivePage() && enabled;
  const refresh = () => {
    flashList(flashSelector);
    onRefresh();
  };
  const refreshSoon = useEffectEvent(() => {
    if (!isPageCovered() && allowRefreshNow()) refresh();
  });

  useEffect(() => {
    if (!acts) return;
    return ipc.on(channels.tab.refresh, () => refreshSoon());
  }, [acts, ipc]);
  usePageKeys(event => {
    if (!isRefreshKey(event) || isTyping(document.activeElement)) return;
    event.preventDefault();
    refreshSoon();
  }, enabled);

  return { label: translate('刷新'), icon: 'refresh', extra: 'F5', onClick: refresh } as const;
}
