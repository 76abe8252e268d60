import type { Language } from '../../common/settings';
import type { ShellDialogs, ShellWindow } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import { createMainLogger } from '../log/logger';
import { type StorageFailure, storageFailureOf } from '../storage/storageFailure';
import type { CapturedCredential } from './credentialParsers';

const log = createMainLogger('authInterceptor');

/** Saves what a sign-in has brought. When it can't, the person hears why and can try again without signing in anew. */
export class CredentialKeeper {
  constructor(
    private readonly needs: { credentials: CredentialStore; dialogs: ShellDialogs; language(): Language },
  ) {}

  /** Answers false when the person gives up. */
  async keep(credential: CapturedCredential, signInWindow: ShellWindow): Promise<boolean> {
    const { credentials, dialogs, language } = this.needs;
    for (;;) {
      try {
        credentials.saveCredential(credential);
        return true;
      } catch (error) {
        log.error('the credential cannot be saved:', error);
        const { reasons, retry, cancel } = texts[language()];
        const message = reasons[storageFailureOf(error)];
        const pressed = await dialogs.message(
          { type: 'error', message, buttons: [retry, cancel] },
          signInWindow,
        );
        if (pressed !== 0) return false;
      }
    }
  }
}

const texts: Record<Language, { reasons: Record<StorageFailure, string>; retry: string; cancel: string }> = {
  'zh-CN': {
    reasons: {
      full: '磁盘已满，无法保存登录状态。请清理出一些空间后重试。',
      denied: '当前用户无权写入 Harbel 的数据文件夹，无法保存登录状态。请取回它的所有权后重试。',
      other: '无法保存登录状态，请重试。',
    },
    retry: '重试',
    cancel: '取消',
  },
  'en-US': {
    reasons: {
      full: "The disk is full, so your sign-in can't be saved. Free some space and try again.",
      denied:
        "Your user may not write to Harbel's data folder, so your sign-in can't be saved. Take the folder back and try again.",
      other: "Your sign-in can't be saved. Please try again.",
    },
    retry: 'Try again',
    cancel: 'Cancel',
  },
};
