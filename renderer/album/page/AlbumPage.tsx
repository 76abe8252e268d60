import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { DragOverlay } from '../../fileList/controls/DragOverlay';
import type { ViewMode } from '../../fileList/controls/ViewSwitch';
import { usePageShortcuts } from '../../fileList/rows/usePageShortcuts';
import { useDropFiles } from '../../fileList/useDropFiles';
import { usePageMenu } from '../../fileList/usePageMenu';
import { translate } from '../../foundation/i18n/i18n';
import { useRefreshShortcut } from '../../foundation/page/useRefreshShortcut';
import { readPersistedString, writePersistedString } from '../../foundation/platform/persistedString';
import { useAppSelector } from '../../foundation/store/appState';
import type { MenuItem } from '../../kit';
import { useAlbumActions } from '../library/useAlbumActions';
import { AlbumGroupPhotosView } from '../photos/AlbumGroupPhotosView';
import { AllPhotosTab } from '../photos/AllPhotosTab';
import type { DateGranularity } from '../photos/photoView';
import { useGroupCollapse } from '../photos/useGroupCollapse';
import { AlbumGroupGrid } from './AlbumGroupGrid';
import { AlbumHeader, type AlbumTab } from './AlbumHeader';
import { GroupCoverPicker } from './GroupCoverPicker';
import { useAlbumHistory } from './useAlbumHistory';
import { usePhotoUpload } from './usePhotoUpload';
import './AlbumPage.css';

const viewModeKey = 'hb_album_view_mode';

/** All photos of the account, and its albums. */
export function AlbumPage() {
  const [tab, setTab] = useState<AlbumTab>('all');
  const [viewMode, setViewMode] = useState<ViewMode>(() =>
    readPersistedString(viewModeKey) === 'list' ? 'list' : 'grid',
  );
  const [granularities, setGranularities] = useState<Record<AlbumTab, DateGranularity>>({
    all: 'day',
    group: 'day',
  });
  const groupCollapse = useGroupCollapse();
  const [isChoosingCover, setChoosingCover] = useState(false);
  const toTop = useRef<(behavior: ScrollBehavior) => void>(null);
  const leftAlbum = useRef<number>(undefined);

  const groupId = useAppSelector(state => state.album.activeGroupId);
  const groups = useAppSelector(state => state.album.groups);
  const group = groups.find(each => each.groupId === groupId);
  if (groupId !== null) leftAlbum.current = groupId;
  const hasSeveralPhotos = useAppSelector(state => state.album.groupPhotos.photos.length > 1);
  const isListKnown = useAppSelector(state => state.album.groupsInitialized);
  const album = useAlbumActions();
  const { exitGroup } = album;
  const open = useEffectEvent(() => {
    (isListKnown ? album.syncGroups : album.loadGroups).run().catch(() => {});
  });
  useLayoutEffect(() => {
    open();
    return exitGroup;
  }, [exitGroup]);
  useAlbumHistory(groupId, wanted => {
    // The album may have been deleted since.
    if (wanted === null || !groups.some(each => each.groupId === wanted)) return exitGroup();
    setTab('group');
    void album.enterGroup.run(wanted).catch(() => {});
  });

  const uploading = usePhotoUpload(groupId);
  const isDropping = useDropFiles(uploading.takePhotos);
  usePageShortcuts({});

  const refresh = () => {
    toTop.current?.('instant');
    const loading =
      tab === 'all'
        ? album.refreshAllPhotos.run()
        : groupId === null
          ? album.refreshGroups.run()
          : album.refreshGroupPhotos.run(groupId);
    loading.catch(() => {});
  };
  const refreshEntry = useRefreshShortcut(refresh, { flashSelector: '.album-page' });

  const changeViewMode = (mode: ViewMode) => {
    setViewMode(mode);
    writePersistedString(viewModeKey, mode);
  };
  const listsPhotos = tab === 'all' || groupId !== null;
  const { pageEvents, menuOf } = usePageMenu({ clear() {} });
  const { uploadFiles, uploadFolder } = uploading.actions;
  const pageMenu: MenuItem[] = [
    { key: 'refresh', ...refreshEntry },
    { key: 'uploadFiles', ...uploadFiles },
  ];
  if (listsPhotos)
    pageMenu.splice(1, 0, {
      key: 'view',
      label: translate('视图'),
      icon: viewMode === 'grid' ? 'view-grid' : 'view-list',
      children: [
        {
          key: 'list',
          label: translate('列表'),
          checked: viewMode === 'list',
          onClick: () => changeViewMode('list'),
        },
        {
          key: 'grid',
          label: translate('缩略图'),
          checked: viewMode === 'grid',
          onClick: () => changeViewMode('grid'),
        },
      ],
    });
  if (group && hasSeveralPhotos)
    pageMenu.push({
      key: 'changeCover',
      label: translate('更换封面'),
      icon: 'image',
      onClick: () => setChoosingCover(true),
    });

  const dateGranularity = granularities[tab];
  const view = { viewMode, dateGranularity, groupCollapse, toTop };
  return (
    <div className="album-page" {...pageEvents}>
      <AlbumHeader
        tab={tab}
        onTabChange={next => {
          exitGroup();
          leftAlbum.current = undefined;
          setTab(next);
        }}
        photos={
          listsPhotos
            ? {
                dateGranularity,
                onGranularityChange: granularity =>
                  setGranularities({ ...granularities, [tab]: granularity }),
                onFoldAll: groupCollapse.toggleAll,
                viewMode,
                onViewModeChange: changeViewMode,
              }
            : undefined
        }
        uploads={[
          { key: 'uploadFiles', ...uploadFiles },
          { key: 'uploadFolder', ...uploadFolder },
        ]}
      />
      <div className="album-page__content">
        {tab === 'all' ? (
          <AllPhotosTab {...view} />
        ) : groupId === null ? (
          <AlbumGroupGrid leftAlbum={leftAlbum.current} />
        ) : (
          <AlbumGroupPhotosView {...view} onBack={exitGroup} />
        )}
        <DragOverlay visible={isDropping} hint={false} />
      </div>
      {menuOf(pageMenu)}
      {uploading.picker}
      {isChoosingCover && group && <GroupCoverPicker group={group} onClose={() => setChoosingCover(false)} />}
    </div>
  );
}
