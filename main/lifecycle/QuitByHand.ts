import type { Language } from '../../common/settings';
import { isOfUnsentNotes } from '../../common/unsentNotes';
import type { Shell } from '../../shell/types';
import type { AppStorage } from '../storage/AppStorage';
import type { GracefulQuit } from './GracefulQuit';

interface QuitByHandNeeds {
  shell: Pick<Shell, 'app' | 'dialogs'>;
  quit: Pick<GracefulQuit, 'setQuitting'>;
  appStorage: Pick<AppStorage, 'database'>;
  language(): Language;
}

/** Quits for a person who can be asked, when words of theirs would go along. Nobody is asked at a log-out. */
export class QuitByHand {
  private isAsking = false;

  constructor(private readonly needs: QuitByHandNeeds) {}

  async quit(): Promise<void> {
    if (!(await this.mayEnd())) return;
    this.needs.quit.setQuitting(true);
    this.needs.shell.app.quit();
  }

  /** For whoever ends the client in another way. */
  async mayEnd(): Promise<boolean> {
    if (this.isAsking) return false;
    return !this.needs.appStorage.database?.wouldLose(isOfUnsentNotes) || this.isMeant();
  }

  private async isMeant(): Promise<boolean> {
    this.isAsking = true;
    const { message, detail, cancel, quit } = texts[this.needs.language()];
    const pressed = await this.needs.shell.dialogs
      .message({
        type: 'warning',
        message,
        detail,
        buttons: [quit, cancel],
        defaultButton: 1,
        cancelButton: 1,
      })
      .catch(() => 0); // Whoever can't be asked must still be able to quit.
    this.isAsking = false;
    return pressed === 0;
  }
}

const texts: Record<Language, { message: string; detail: string; cancel: string; quit: string }> = {
  'zh-CN': {
    message: '现在退出会丢失刚写的笔记',
    detail: '它们还没有上传，本机磁盘也无法保存。请清理出一些空间，或等网络恢复。',
    cancel: '取消',
    quit: '仍要退出',
  },
  'en-US': {
    message: 'If you quit now, what you have just written in notes is lost',
    detail:
      "It isn't uploaded yet, and this computer's disk can't keep it. Free some space, or wait for the network.",
    cancel: 'Cancel',
    quit: 'Quit Anyway',
  },
};
