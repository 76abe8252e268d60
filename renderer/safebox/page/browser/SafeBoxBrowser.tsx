import { useState } from 'react';
import { useNavigate } from 'react-router';
import { DecompressDialogs } from '../../../archive/DecompressDialogs';
import type { ViewMode } from '../../../fileList/controls/ViewSwitch';
import { useSortPreference } from '../../../fileList/preferences';
import { ArchivePage } from '../../../files/archive/ArchivePage';
import { sortFields } from '../../../files/sortFields';
import { translate } from '../../../foundation/i18n/i18n';
import { Button } from '../../../kit';
import { useSafeBox } from '../../service/useSafeBox';
import { BoxFolderPage } from './BoxFolderPage';
import { BoxFolderPicker } from './BoxFolderPicker';
import { useBoxArchive } from './useBoxArchive';
import { useOpenBoxFolder } from './useOpenBoxFolder';
import '../../../files/FolderPage.css';

/**
 * The open safe box. Draw it only while the box is open: it holds all that the page knows of the content, and with it go
 * its pictures, dialogs and menus. Nothing of that may go into the history, the storage or a title.
 */
export function SafeBoxBrowser() {
  const navigate = useNavigate();
  const { lock } = useSafeBox();
  const [viewMode, setViewMode] = useState<ViewMode>('list');
  const [sort, setSort] = useSortPreference('pref:safebox:sort', sortFields);
  const folder = useOpenBoxFolder(sort);
  const archive = useBoxArchive(folder);
  const { isArchiveMode } = archive.browser;

  const view = { viewMode, onViewModeChange: setViewMode, sort, onSortChange: setSort };
  const lockButton = (
    <Button icon="lock" onClick={() => void lock.run()}>
      {translate('上锁')}
    </Button>
  );
  const { path } = folder;
  const crumbs = [
    { key: 'home', label: translate('首页'), onClick: () => void navigate('/') },
    ...path.map(({ key, name }, index) => ({
      key: `dir:${key}`,
      label: name,
      onClick: isArchiveMode || index < path.length - 1 ? () => archive.leave(index) : undefined,
    })),
  ];
  return (
    <>
      {isArchiveMode ? (
        <ArchivePage {...view} walk={archive} folders={crumbs} tools={lockButton} />
      ) : (
        <BoxFolderPage
          {...view}
          folder={folder}
          crumbs={crumbs}
          lockButton={lockButton}
          onOpenArchive={archive.open}
          leftArchive={archive.leftArchive}
        />
      )}
      <DecompressDialogs
        decompression={archive.browser}
        Picker={BoxFolderPicker}
        onComplete={() => void folder.refresh()}
      />
    </>
  );
}
