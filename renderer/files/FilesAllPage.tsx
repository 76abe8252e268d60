import { useEffect, useEffectEvent } from 'react';
import { useLocation } from 'react-router';
import { DecompressDialogs } from '../archive/DecompressDialogs';
import { useDiskController } from '../drive/useDiskController';
import type { TypeTab } from '../fileList/kinds/typeTabs';
import { useTypeTabPreference } from '../fileList/preferences';
import { beaconCategoryTab } from '../telemetry/usageBeacon';
import { DriveArchivePage } from './archive/DriveArchivePage';
import { useArchiveWalk } from './archive/useArchiveWalk';
import { FolderPage } from './FolderPage';
import { RecycleTab } from './RecycleTab';

/** The drive, folder by folder. */
export function FilesAllPage() {
  const [tab, setTab] = useTypeTabPreference();
  const { key, state } = useLocation();

  const archive = useArchiveWalk();
  const { invalidateDirCaches } = useDiskController({ subscribeDir: false });

  const tellTab = useEffectEvent(() => beaconCategoryTab(tab));
  useEffect(() => tellTab(), []);
  // What another page wants to show here must not be hidden by a tab or an archive.
  const makeWay = useEffectEvent(() => {
    if (state?.filesNav) return;
    if (state) setTab('all');
    archive.browser.exitArchive();
  });
  useEffect(() => makeWay(), [key]);

  const tabs = { tab, onTabChange: (next: TypeTab) => setTab(next) };
  if (tab === 'other') return <RecycleTab {...tabs} />;
  return (
    <>
      {archive.browser.isArchiveMode ? (
        <DriveArchivePage walk={archive} />
      ) : (
        <FolderPage {...tabs} onOpenArchive={archive.open} leftArchive={archive.leftArchive} />
      )}
      <DecompressDialogs decompression={archive.browser} onComplete={() => invalidateDirCaches([])} />
    </>
  );
}
