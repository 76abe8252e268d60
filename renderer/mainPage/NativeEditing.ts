import { giveUpAfter } from '../../common/limit';
import type { EditTarget, NativeOpenStatus, PlacedItem } from '../../common/nativeOpen';
import type { DownloadItem } from '../drive/services/DiskDownloadService';
import { diskServiceToken } from '../drive/services/DiskService';
import { authServiceToken } from '../foundation/account/AuthService';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { userServiceToken } from '../foundation/account/UserService';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { translate } from '../foundation/i18n/i18n';
import { createLogger } from '../foundation/log';
import { networkServiceToken } from '../foundation/network/NetworkService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { KitMessage } from '../kit';
import { notificationServiceToken } from '../notification/NotificationService';
import type { TransferHealthMonitor } from '../telemetry/transfer/TransferHealthMonitor';
import { transferErrorReasonOf } from '../transfer/model/errors';
import { failureTextOf } from '../transfer/model/failures';
import type { EditSaves } from '../transfer/model/records';
import { NativeEditBackupUploader } from '../transfer/nativeEdit/NativeEditBackupUploader';
import { nativeOpenActions } from '../transfer/nativeEdit/nativeOpenSlice';
import { OthersSaves } from '../transfer/nativeEdit/OthersSaves';
import { transferServiceToken } from '../transfer/service/TransferService';
import { uploadServiceToken } from '../transfer/upload/InstantUploadService';

const log = createLogger('NativeEdit');

const lookAgainMs = 100;
/** To keep a save, and to send it. Others may wait for the same links, and file managers give up after 15 s. */
const longestWaitMs = 10_000;

interface NativeEditingNeeds {
  container: ServiceContainer;
  platform: PlatformAdapter;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
  monitor: Pick<TransferHealthMonitor, 'handleNativeOpenStatus' | 'handleNativeEditStartFailed'>;
}

/** Has the files that are open in local applications go back to the drive of the account that is signed in. */
export class NativeEditing {
  private uploader?: NativeEditBackupUploader;
  private uid = '';
  /** Ends when the host knows of all renames and moves that were told up to now. */
  private following = Promise.resolve();
  private readonly othersSaves: OthersSaves;

  constructor(private readonly needs: NativeEditingNeeds) {
    const { container, platform } = needs;
    this.othersSaves = new OthersSaves({
      nativeOpen: platform.nativeOpen,
      findFile: this.findFile,
      listFolder: dirKey => container.resolve(diskServiceToken).queryDirContent(dirKey),
      checkInstantUpload: request => container.resolve(uploadServiceToken).checkInstantUpload(request),
      onMoved: ({ name, copy }) => {
        const text = translate('「{{name}}」在别处也有修改，你的修改已另存为「{{copy}}」', { name, copy });
        KitMessage.warning(text, 10_000);
        // Whoever writes has the editor in front of this window.
        const title = translate('「{{name}}」在别处也有修改', { name });
        const body = translate('你的修改已另存为「{{copy}}」', { copy });
        void container.resolve(notificationServiceToken).notifyOther(title, body);
      },
    });
    needs.platform.nativeOpen.onStatus(this.mirrorNativeOpenStatus);
  }

  /** With nobody signed in, edits wait. */
  readonly begin = (uid: string): void => {
    this.startNativeEditWatcher(uid);
    void this.uploader?.recoverPendingBackups();
  };

  /** This client has moved these, or renamed files: documents that are open go on being saved there. */
  readonly follow = (items: readonly PlacedItem[]): void => {
    const places = items.map(({ key, name, isDir, parentKey }) => ({ key, name, isDir, parentKey }));
    const followed = this.needs.platform.nativeOpen
      .followItems(places)
      .catch(error => log.warn('[NativeEdit] followItems failed:', error));
    this.following = this.following.then(() => followed);
  };

  /** Whatever was saved up to now is on its way when this ends. */
  async settle(): Promise<void> {
    await this.uploader?.settle();
  }

  /** Saves that the service will have before long. */
  get sending(): EditTarget[] {
    return this.uploader?.sending ?? [];
  }

  /**
   * Ends when the service has what was saved up to now in these documents, or in those of these folders. What can't be sent
   * now isn't waited for, nor anything for long.
   */
  readonly awaitSaves = async (items: readonly DownloadItem[]): Promise<void> => {
    const { uploader } = this;
    if (!uploader) return;
    const folders = new Set(items.flatMap(({ key, isDir }) => (isDir ? [key] : [])));
    const files = new Set(items.flatMap(({ key, isDir }) => (isDir ? [] : [key])));
    const settled = uploader
      .settle(folders.size ? undefined : [...files])
      .catch(error => log.warn('[NativeEdit] settle failed:', error));
    // On a full disk the host tries for long to keep a save.
    await new Promise<void>(resolve => {
      void settled.finally(giveUpAfter(longestWaitMs, resolve)).then(resolve);
    });
    const disk = this.needs.container.resolve(diskServiceToken);
    const isBelow = async (dirKey: string) => {
      const path = folders.size ? await disk.getBreadcrumb(dirKey).catch(() => []) : [];
      return path.some(({ key }) => folders.has(key));
    };
    for (const { fileId, pdirKey } of uploader.sending)
      if (!files.has(fileId) && (await isBelow(pdirKey))) files.add(fileId);
    let isLate = false;
    const stopLimit = giveUpAfter(longestWaitMs, () => {
      isLate = true;
    });
    while (uploader.sending.some(({ fileId }) => files.has(fileId)) && !isLate)
      await new Promise(resolve => setTimeout(resolve, lookAgainMs));
    stopLimit();
  };

  /** These files and folders lie in the safe box now: nobody finds them among the copies of documents that were open. */
  readonly forget = (keys: string[]): void => {
    this.needs.platform.nativeOpen
      .dropCopies(keys)
      .catch(error => log.warn('[NativeEdit] dropCopies failed:', error));
  };

  readonly saves: EditSaves = {
    nextQuestion: (...save) => this.inSession(() => this.othersSaves.nextQuestion(...save)),
    goOnBeside: (...save) => this.inSession(() => this.othersSaves.goOnBeside(...save)),
    settleMoves: async () => {
      await this.needs.container.resolve(diskServiceToken).settleMoves();
      await this.following;
      await this.settle();
    },
    noteSent: (...save) => this.othersSaves.noteSent(...save),
  };

  /** Fails when the account changes meanwhile: a good edit must not be given up for that. */
  private async inSession<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    const { container, userScopedStorage } = this.needs;
    const uid = userScopedStorage.getUid();
    const auth = container.resolve(authServiceToken);
    const generation = auth.getSessionGeneration();
    const assertSession = () => {
      const isCurrent =
        auth.getSessionGeneration() === generation &&
        auth.getSessionUid() === uid &&
        userScopedStorage.getUid() === uid;
      if (!isCurrent) throw new Error('The session has changed');
    };
    assertSession();
    const answer = await work();
    assertSession();
    return answer;
  }

  private readonly findFile = async (target: EditTarget) =>
    this.needs.container.resolve(diskServiceToken).findCloudFile(target, await this.userInfo());

  private async userInfo() {
    const { container, store } = this.needs;
    return store.getState().user.info ?? container.resolve(userServiceToken).fetchUserInfo();
  }

  private startNativeEditWatcher(uid: string): void {
    if (uid === this.uid && this.uploader) return;
    const { container, platform, store, monitor } = this.needs;
    this.uploader?.dispose();
    this.uploader = undefined;
    this.uid = uid;
    if (!uid) return;
    this.uploader = new NativeEditBackupUploader({
      transferService: container.resolve(transferServiceToken),
      platform,
      getUploads: () => store.getState().transfer.uploads,
      subscribeUploads: store.subscribe,
      network: container.resolve(networkServiceToken),
      findFile: this.findFile,
      onNotify: (text, level) =>
        level === 'error' ? KitMessage.error(text, 10_000) : KitMessage.info(text, 2000),
      onStartFailed: ({ fileName, error }) =>
        monitor.handleNativeEditStartFailed({ fileName, error, errorReason: transferErrorReasonOf(error) }),
    });
  }

  /** A save that stays on this machine: whoever writes has the editor in front of the window with the notice. */
  private tellOnDesktop({ fileName = '', error = '', failure }: NativeOpenStatus): void {
    const errorMessage = failureTextOf({ errorMessage: error, failure });
    const desktop = this.needs.container.resolve(notificationServiceToken);
    void desktop.notifyUploadBatchFailed({ count: 1, fileName, errorMessage });
  }

  private readonly mirrorNativeOpenStatus = (change: NativeOpenStatus): void => {
    const { fileId, status, fileName } = change;
    const { dispatch } = this.needs.store;
    this.needs.monitor.handleNativeOpenStatus(change);
    if (change.failure?.code.startsWith('edit/')) this.tellOnDesktop(change);
    if (status === 'downloading' || status === 'opening') {
      const progress = change.progress ?? (status === 'opening' ? 100 : 0);
      dispatch(nativeOpenActions.setFileStatus({ fileId, status, progress, fileName }));
    } else dispatch(nativeOpenActions.removeFile(fileId));
  };
}
