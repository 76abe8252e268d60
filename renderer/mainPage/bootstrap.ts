import { channels } from '../../bridge/channels';
import { albumActions } from '../album/albumSlice';
import { albumServiceToken } from '../album/library/AlbumService';
import { uploadedPhotosToken } from '../album/library/UploadedPhotos';
import { diskRecycleActions } from '../drive/diskRecycleSlice';
import { diskActions } from '../drive/diskSlice';
import { DirRefreshDebouncer } from '../drive/services/DirRefreshDebouncer';
import { diskServiceToken } from '../drive/services/DiskService';
import { feedServiceToken } from '../feed/FeedService';
import { feedActions } from '../feed/feedSlice';
import { collectionActions } from '../files/collection/collectionSlice';
import { libraryServiceToken } from '../files/library/LibraryService';
import { libraryActions } from '../files/library/librarySlice';
import { authServiceToken } from '../foundation/account/AuthService';
import { rememberAccount } from '../foundation/account/accountMemory';
import { followMembership } from '../foundation/account/membership';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { userActions } from '../foundation/account/userSlice';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { setWorkBeforeReload } from '../foundation/i18n/i18n';
import { followHostNetwork } from '../foundation/network/followHostNetwork';
import { NetworkService } from '../foundation/network/NetworkService';
import { setNetworkMonitor } from '../foundation/network/networkMonitor';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { noteActions } from '../note/noteSlice';
import { NoteSession } from '../note/service/NoteSession';
import { rememberAwaited } from '../safebox/awaitedMoves';
import { safeBoxActions } from '../safebox/safeBoxSlice';
import { safeBoxServiceToken } from '../safebox/service/SafeBoxService';
import { searchActions } from '../search/searchSlice';
import { shareServiceToken } from '../share/links/ShareService';
import { shareDirActions } from '../share/shareDirSlice';
import { shareActions } from '../share/shareSlice';
import { setPageMonitorUid } from '../telemetry/pageMonitor';
import { replayTarrowQueue, setTarrowUid } from '../telemetry/tarrow';
import { transferServiceToken } from '../transfer/service/TransferService';
import { TransferSession } from '../transfer/TransferSession';
import { transferActions } from '../transfer/transferSlice';
import { createTransferFollowUps } from './afterTransfers';
import { LockedAway } from './LockedAway';
import { NativeEditing } from './NativeEditing';
import { createRefreshers } from './refreshers';
import { registerServices } from './services';
import { settleMove } from './settleMove';
import { TransferHealth } from './TransferHealth';

interface BootstrapNeeds {
  platform: PlatformAdapter;
  container: ServiceContainer;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
}

const accountSlices = [
  diskActions,
  diskRecycleActions,
  libraryActions,
  collectionActions,
  userActions,
  feedActions,
  shareActions,
  shareDirActions,
  albumActions,
  noteActions,
  safeBoxActions,
  searchActions,
  transferActions,
];

/** Joins services, session and host. The order counts. */
export function bootstrap({ platform, container, store, userScopedStorage }: BootstrapNeeds): void {
  // Before all others: when the page goes, the lists of transfers are the first to be saved.
  const transfers = new TransferSession({
    container,
    platform,
    store,
    onRestored: interrupted => health.begin(interrupted),
  });
  const network = new NetworkService({
    initialStatus: 'online',
    onPlatformStatusChange: followHostNetwork(platform.network),
  });
  setNetworkMonitor(network);
  network.onStatusChange(online => {
    if (online) replayTarrowQueue();
  });
  const health = new TransferHealth({ platform, store, userScopedStorage, network });
  const { monitor } = health;
  const editing = new NativeEditing({ container, platform, store, userScopedStorage, monitor });
  const notes = new NoteSession(container);
  /** What each account needs once it is known, in this order. */
  const loginSteps: ((uid: string) => void)[] = [
    setPageMonitorUid,
    setTarrowUid,
    transfers.begin,
    editing.begin,
    notes.begin,
  ];
  const dirRefreshes = new DirRefreshDebouncer(dirKey =>
    container.resolve(diskServiceToken).refreshCurrentDir(dirKey),
  );
  addEventListener('beforeunload', () => dirRefreshes.dispose());
  addEventListener('beforeunload', () => void container.resolve(uploadedPhotosToken).join());
  const refreshers = createRefreshers(container, store);

  const forgetShares = () => container.resolve(shareServiceToken).forgetList();
  const followRemoval = () => {
    forgetShares();
    void container
      .resolve(feedServiceToken)
      .reload()
      .catch(() => {});
    refreshers.album.schedule();
  };

  const locked = new LockedAway({
    container,
    platform,
    userScopedStorage,
    network,
    editing,
    onForgotten: followRemoval,
  });
  loginSteps.push(locked.begin);

  /** Later, the disk would still name what has gone into the safe box. */
  const saveTransfers = () => void transfers.persistence.flush(store.getState().transfer);

  registerServices(container, {
    platform,
    store,
    userScopedStorage,
    network,
    transferPersistence: transfers.persistence,
    transferListeners: {
      onAttemptStarted: monitor.handleAttemptStarted,
      onAttemptResult: monitor.handleAttemptResult,
      onAttemptCancelled: monitor.handleAttemptCancelled,
      onBatchSettled: monitor.handleBatchSettled,
      onIntentFailed: monitor.handleIntentFailed,
      onTaskDismissed: monitor.handleTaskDismissed,
    },
    onTransferSettings: health.noteSettings,
    editSaves: editing.saves,
    getSafeToken: () => store.getState().safeBox.safeToken,
    onSafeBoxFailure: (...failure) => container.resolve(safeBoxServiceToken).token.noteFailure(...failure),
    ...createTransferFollowUps({ container, refreshers, dirRefreshes }),
    onFilesChanged() {
      refreshers.userInfo.schedule();
      forgetShares();
    },
    onNoteRemoved() {
      forgetShares();
      refreshers.feed.schedule();
    },
    onItemsRemoved: followRemoval,
    async prepareMoveIn(items) {
      const settled = settleMove(items, { container, platform, store, editing });
      const keys = await rememberAwaited(userScopedStorage, items, settled);
      locked.remember(items, keys);
      const disk = container.resolve(diskServiceToken);
      return {
        async isDone() {
          // The service moves all of the items or none.
          const [missing] = await disk.findUnreachable(items.slice(0, 1));
          if (!missing) return false;
          // Online documents can't be downloaded: only their folder tells that they are there.
          const there = await disk.queryDirContent(missing.parentKey);
          return !there.some(({ key }) => key === missing.key);
        },
        follow(isCertain = true) {
          locked.forget(items, isCertain ? keys : []);
          if (isCertain) void locked.settle(keys);
          container.resolve(transferServiceToken).maskUploads(keys);
          saveTransfers();
        },
      };
    },
    onBoxListed: editing.forget,
    onErased: refreshers.userInfo.schedule,
    onClosed() {
      saveTransfers();
      // It may be the name of a file in the box.
      platform.ipc.send(channels.window.forgetSelection);
    },
    onItemRenamed(item) {
      container.resolve(albumServiceToken).renamePhotoLocal(item.key, item.name);
      if (!item.isDir) editing.follow([item]);
    },
    onItemsMoved: editing.follow,
    awaitSaves: editing.awaitSaves,
    onItemsVanished: locked.lookFor,
    onGroupFileRenamed: file => editing.follow([file]),
    onGroupLeft: forgetShares,
    onDirChanged() {
      container.resolve(libraryServiceToken).markStale();
      container.resolve(albumServiceToken).markStale();
      refreshers.feed.schedule();
    },
    onLoginSuccess(uid) {
      for (const step of loginSteps) step(uid);
    },
    onDesktopSessionVerified: transfers.resumeAfterQuit,
    onUserInfoVerified(generation) {
      if (transfers.awaitsConfirmation) container.resolve(authServiceToken).confirmDesktopSession(generation);
    },
    onLogout() {
      for (const refresher of Object.values(refreshers)) refresher.cancel();
      for (const step of loginSteps) step('');
      monitor.handleLogout();
      void container.resetInstances();
      for (const { reset } of accountSlices) store.dispatch(reset());
    },
  });

  // The host would go on with what the page has forgotten.
  setWorkBeforeReload(() => container.resolve(transferServiceToken).pauseForReload());

  // The host gives members faster transfers.
  followMembership(store, state => platform.ipc.invoke(channels.transfer.setVipState, state).catch(() => {}));
  // A new membership may open the safe box.
  followMembership(store, () => {
    if (store.getState().safeBox.setupStatus === 'unknown') return;
    container
      .resolve(safeBoxServiceToken)
      .status.check()
      .catch(() => {});
  });
  rememberAccount(store, userScopedStorage);
  // The host answers while the first screen is drawn, which then needn't wait for the session.
  void container.resolve(authServiceToken).restoreSession();
}
