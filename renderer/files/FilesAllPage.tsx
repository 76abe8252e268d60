import { useEffect, useEffectEvent } from 'react';
import { useLocation } from 'react-router';
import { DecompressDialogs } from '../archive/DecompressDialogs';
import type { TypeTab } from '../fileList/kinds/typeTabs';
import { useTypeTabPreference } from '../fileList/preferences';
import { beaconCategoryTab } from '../telemetry/usageBeacon';
import { ArchivePage } from './archive/ArchivePage';
import { useArchiveWalk } from './archive/useArchiveWalk';
import { FolderPage } from './FolderPage';
import { RecycleTab } from './RecycleTab';

/** The drive, folder by folder. */
export function FilesAllPage() {
  const [tab, setTab] = useTypeTabPreference();
  const { key, state } = useLocation();

  const archive = useArchiveWalk();

  useEffect(() => beaconCategoryTab(tab), [tab]);
  // What another page wants to show here must not be hidden by a tab or an archive.
  const makeWay = useEffectEvent(() => {
    if (state?.filesNav) return;
    if (state) setTab('all');
    archive.browser.exitArchive();
  });
  useEffect(() => makeWay(), [key]);

  const tabs = { tab, onTabChange: (next: TypeTab) => setTab(next) };
  if (tab === 'other') return <RecycleTab {...tabs} />;
  if (archive.browser.isArchiveMode) return <ArchivePage walk={archive} />;
  return (
    <>
      <FolderPage {...tabs} onOpenArchive={archive.open} leftArchive={archive.leftArchive} />
      {/* Says why an archive isn't shown. */}
      <DecompressDialogs decompression={archive.browser} onComplete={() => {}} />
    </>
  );
}
