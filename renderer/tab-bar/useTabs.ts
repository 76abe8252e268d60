import { useEffect, useState } from 'react';
import '../../bridge/page/globals';
import type { TabInfo } from '../../common/bridgeRecords';

/** The open tabs, as the host tells them. */
export function useTabs() {
  const [tabs, setTabs] = useState<TabInfo[]>([]);
  const [activeTabId, setActiveTabId] = useState<string>();

  useEffect(() => {
    const stops = [
      vdBridge.tab.onTabActivated(setActiveTabId),
      vdBridge.tab.onTabAdded(tab => setTabs(open => [...open, tab])),
      vdBridge.tab.onTabRemoved(tabId => setTabs(open => open.filter(tab => tab.tabId !== tabId))),
    ];
    // Listening comes first: what is added after the list was made is then told by its own event.
    vdBridge.tab.listTabs().then(
      open => {
        setTabs(open);
        setActiveTabId(active => active ?? open[0]?.tabId);
      },
      () => {}, // the strip stays empty
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  const switchTab = (tabId: string) => {
    vdBridge.tab.switchTab(tabId);
    setActiveTabId(tabId);
  };

  return { tabs, activeTabId, switchTab };
}
