import { channels } from '../../bridge/channels';
import type { NotificationRequest } from '../../common/notificationRequest';
import { defaultNotification, type NotificationSettings } from '../../common/settings';
import { hadIndependentPassword } from '../foundation/account/accountMemory';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { selectIsUnlocked } from '../foundation/account/useUser';
import { createServiceToken } from '../foundation/container/ServiceContainer';
import { translate } from '../foundation/i18n/i18n';
import { createLogger } from '../foundation/log';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { titleOfFiles } from './titleOfFiles';

const log = createLogger('NotificationService');

/** In milliseconds. */
const settingsFreshFor = 5000;
const mostJumps = 200;
const jumpsKept = 100;

type NotificationCategory = keyof NotificationSettings['items'];

/** What a click on a card does. */
type NotificationJump = { kind: 'openDir'; dirKey: string } | { kind: 'revealLocal'; localPath: string };

interface Notification extends Omit<NotificationRequest, 'tag'> {
  jump?: NotificationJump;
}

/** Files that went up or down together. */
interface Files {
  count: number;
  /** The first one's, or that of the one folder that held them all. */
  fileName: string;
  isFolder?: boolean;
}

interface FinishedFiles extends Files {
  localFilePath?: string;
  failedCount?: number;
}

interface FailedFiles extends Files {
  errorMessage?: string;
}

interface Needs {
  platform: Pick<PlatformAdapter, 'ipc' | 'notification' | 'fs'>;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
  navigateToDir(dirKey: string): void;
}

export const notificationServiceToken = createServiceToken<NotificationService>('NotificationService');

/** Tells people on their desktop what has ended, as far as they want to hear of it. Nothing here ever fails. */
export class NotificationService {
  private settings?: { value: NotificationSettings; readAt: number };
  /** By the tag of their card, the latest last. */
  private readonly jumps = new Map<string, NotificationJump>();
  private readonly stopListening: () => void;

  constructor(private readonly needs: Needs) {
    this.stopListening = needs.platform.notification.onNotificationEvent(({ type, tag }) => {
      const jump = type === 'click' ? this.jumps.get(tag) : undefined;
      if (jump) void this.executeJump(jump);
    });
  }

  notifyUploadBatchCompleted(files: FinishedFiles): Promise<void> {
    const { count, failedCount } = files;
    const body = failedCount
      ? translate('{{count}} 个上传成功，{{failedCount}} 个失败', { count, failedCount })
      : translate('上传成功');
    return this.notify('upload', { ...cardOfFinished(files), body });
  }

  notifyDownloadBatchCompleted(files: FinishedFiles): Promise<void> {
    const { count, failedCount } = files;
    const body = failedCount
      ? translate('{{count}} 个下载成功，{{failedCount}} 个失败', { count, failedCount })
      : translate('下载成功');
    return this.notify('download', { ...cardOfFinished(files), body });
  }

  notifyUploadBatchFailed(files: FailedFiles): Promise<void> {
    return this.notify('upload', cardOfFailed(files, translate('上传失败，请前往传输列表查看详情')));
  }

  notifyDownloadBatchFailed(files: FailedFiles): Promise<void> {
    return this.notify('download', cardOfFailed(files, translate('下载失败，请前往传输列表查看详情')));
  }

  notifyOfflineTaskCompleted({ taskName, dirKey }: { taskName: string; dirKey?: string }): Promise<void> {
    const jump = dirKey ? ({ kind: 'openDir', dirKey } as const) : undefined;
    return this.notify('bt', { title: translate('BT/磁力链任务完成'), body: taskName, jump });
  }

  notifyUploadCompleted(fileName: string, dirKey?: string, thumbPath?: string): Promise<void> {
    const opens =
      dirKey && ({ jump: { kind: 'openDir', dirKey }, actionLabel: translate('访问文件') } as const);
    return this.notify('upload', {
      title: fileName,
      body: translate('上传成功'),
      fileName,
      count: 1,
      thumbPath,
      ...opens,
    });
  }

  notifyDownloadCompleted(fileName: string, localPath?: string): Promise<void> {
    const opens =
      localPath &&
      ({ jump: { kind: 'revealLocal', localPath }, actionLabel: translate('访问文件') } as const);
    return this.notify('download', {
      title: fileName,
      body: translate('下载成功'),
      fileName,
      count: 1,
      thumbPath: localPath,
      ...opens,
    });
  }

  notifyBackupCompleted(body: string): Promise<void> {
    return this.notify('backup', { title: translate('备份完成'), body });
  }

  notifyShareLinkDetected(body: string): Promise<void> {
    return this.notify('shareLink', { title: translate('分享链接检测'), body });
  }

  notifyOther(title: string, body?: string): Promise<void> {
    return this.notify('other', { title, body });
  }

  async notify(category: NotificationCategory, { jump, ...card }: Notification): Promise<void> {
    const { notification } = this.needs.platform;
    await this.untilUnlocked();
    const { enabled, items } = await this.getConfig();
    // Settings of an early version have no kinds.
    if (!enabled || !items?.[category]) return;
    const random = Math.random().toString(36).slice(2, 8);
    const tag = [category, ...(jump ? [jump.kind] : []), Date.now(), random].join('\u0001');
    if (jump) this.remember(tag, jump);
    try {
      await notification.show({ ...card, tag });
    } catch (error) {
      log.warn('[NotificationService] notify failed:', error);
    }
  }

  async getConfig(): Promise<NotificationSettings> {
    if (this.settings && Date.now() - this.settings.readAt < settingsFreshFor) return this.settings.value;
    try {
      const value = await this.needs.platform.ipc.invoke(channels.settings.getNotification);
      this.settings = { value, readAt: Date.now() };
      return value;
    } catch (error) {
      log.warn('[NotificationService] settings could not be read:', error);
      return defaultNotification;
    }
  }

  refreshConfig(): void {
    this.settings = undefined;
  }

  dispose(): void {
    this.stopListening();
    this.jumps.clear();
  }

  /** Cards name files, which nobody sees before the account's independent password is given. */
  private untilUnlocked(): Promise<void> {
    const { store, userScopedStorage } = this.needs;
    const { getState, subscribe } = store;
    // The files of an account that isn't known to have one are open also while the service can't be asked.
    const isOpen = () => {
      const { info, status } = getState().user;
      if (info) return selectIsUnlocked(getState());
      return status === 'rejected' && !hadIndependentPassword(userScopedStorage);
    };
    return new Promise(resolve => {
      const look = () => {
        if (!isOpen()) return;
        stop();
        resolve();
      };
      const stop = subscribe(look);
      look();
    });
  }

  private remember(tag: string, jump: NotificationJump): void {
    this.jumps.set(tag, jump);
    if (this.jumps.size <= mostJumps) return;
    for (const old of [...this.jumps.keys()].slice(0, -jumpsKept)) this.jumps.delete(old);
  }

  private async executeJump(jump: NotificationJump): Promise<void> {
    try {
      if (jump.kind === 'openDir') this.needs.navigateToDir(jump.dirKey);
      else await this.needs.platform.fs.showItemInFolder(jump.localPath);
    } catch (error) {
      log.warn('[NotificationService] executeJump failed:', error);
    }
  }
}

const cardOfFinished = ({ localFilePath, failedCount, ...files }: FinishedFiles) => ({
  ...cardOf(files),
  // Several files have no picture in common.
  thumbPath: files.count === 1 && !failedCount ? localFilePath : undefined,
});

const cardOfFailed = ({ errorMessage, ...files }: FailedFiles, general: string) => ({
  ...cardOf(files),
  body: (files.count === 1 && errorMessage) || general,
});

const cardOf = ({ count, fileName, isFolder }: Files) =>
  isFolder
    ? { title: fileName, fileName, isFolder }
    : { title: titleOfFiles(fileName, count), fileName, count };
