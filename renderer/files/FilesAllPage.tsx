import { useEffect, useEffectEvent } from 'react';
import { useLocation } from 'react-router';
import type { TypeTab } from '../fileList/kinds/typeTabs';
import { useTypeTabPreference } from '../fileList/preferences';
import { beaconCategoryTab } from '../telemetry/usageBeacon';
import { FolderPage } from './FolderPage';
import { RecycleTab } from './RecycleTab';

/** The drive, folder by folder. */
export function FilesAllPage() {
  const [tab, setTab] = useTypeTabPreference();
  const { key, state } = useLocation();

  useEffect(() => beaconCategoryTab(tab), [tab]);
  // What another page wants to show here must not be hidden by a tab.
  const showAll = useEffectEvent(() => {
    if (state && !state.filesNav) setTab('all');
  });
  useEffect(() => showAll(), [key]);

  const tabs = { tab, onTabChange: (next: TypeTab) => setTab(next) };
  return tab === 'other' ? <RecycleTab {...tabs} /> : <FolderPage {...tabs} />;
}
