import type { EditTarget, NativeOpenStatus } from '../../common/nativeOpen';
import { diskServiceToken } from '../drive/services/DiskService';
import { authServiceToken } from '../foundation/account/AuthService';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { userServiceToken } from '../foundation/account/UserService';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { KitMessage } from '../kit';
import { NativeEditBackupUploader } from '../transfer/nativeEdit/NativeEditBackupUploader';
import { nativeOpenActions } from '../transfer/nativeEdit/nativeOpenSlice';
import { transferServiceToken } from '../transfer/service/TransferService';

interface NativeEditingNeeds {
  container: ServiceContainer;
  platform: PlatformAdapter;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
}

/** Has the files that are open in local applications go back to the drive of the account that is signed in. */
export class NativeEditing {
  private uploader?: NativeEditBackupUploader;
  private uid = '';

  constructor(private readonly needs: NativeEditingNeeds) {
    needs.platform.nativeOpen?.onStatus(this.mirrorNativeOpenStatus);
  }

  /** With nobody signed in, edits wait. */
  readonly begin = (uid: string): void => {
    this.startNativeEditWatcher(uid);
    void this.uploader?.recoverPendingBackups();
  };

  /**
   * Whether an edit may still go back to its cloud file. Fails when that can't be told, also when the account changes
   * meanwhile: a good edit must not be given up for that.
   */
  readonly validateNativeEditTarget = async (
    target: EditTarget,
    localCopyId?: string,
    uid = this.needs.userScopedStorage.getUid(),
  ): Promise<boolean> => {
    const { container, platform, store, userScopedStorage } = this.needs;
    const auth = container.resolve(authServiceToken);
    const generation = auth.getSessionGeneration();
    const inSession = async <Answer>(asked: Answer | Promise<Answer>): Promise<Answer> => {
      const answer = await asked;
      const isCurrent =
        auth.getSessionGeneration() === generation &&
        auth.getSessionUid() === uid &&
        userScopedStorage.getUid() === uid;
      if (!isCurrent) throw new Error('The session has changed');
      return answer;
    };
    await inSession(undefined);
    const user = await inSession(
      store.getState().user.info ?? container.resolve(userServiceToken).fetchUserInfo(),
    );
    const isThere = await inSession(container.resolve(diskServiceToken).matchesCloudFile(target, user));
    if (!isThere || !localCopyId) return isThere;
    return (await inSession(platform.nativeOpen?.canUploadCopy(localCopyId))) === true;
  };

  private startNativeEditWatcher(uid: string): void {
    if (uid === this.uid && this.uploader) return;
    const { container, platform, store } = this.needs;
    this.uploader?.dispose();
    this.uploader = undefined;
    this.uid = uid;
    if (!uid || !platform.nativeOpen) return;
    this.uploader = new NativeEditBackupUploader({
      transferService: container.resolve(transferServiceToken),
      platform,
      getUploads: () => store.getState().transfer.uploads,
      subscribeUploads: store.subscribe,
      validateRestoredTarget: target => this.validateNativeEditTarget(target, undefined, uid),
      onNotify: (text, level) =>
        level === 'error' ? KitMessage.error(text, 3000) : KitMessage.info(text, 2000),
      onStartFailed() {}, // nobody keeps account of it yet
    });
  }

  private readonly mirrorNativeOpenStatus = (change: NativeOpenStatus): void => {
    const { fileId, status, fileName } = change;
    const { dispatch } = this.needs.store;
    if (status === 'downloading' || status === 'opening') {
      const progress = change.progress ?? (status === 'opening' ? 100 : 0);
      dispatch(nativeOpenActions.setFileStatus({ fileId, status, progress, fileName }));
    } else dispatch(nativeOpenActions.removeFile(fileId));
  };
}
