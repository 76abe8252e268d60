import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Language } from '../../common/settings';
import type { Stop } from '../../shell/signal';
import type { ShellApp } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { writeFileWhole } from '../storage/writeFileWhole';
import type { NotificationPopup } from '../windows/NotificationPopup';
import type { GracefulQuit } from './GracefulQuit';

const log = createMainLogger('browserFailures');

const mostStarts = 2;
const withinMs = 10 * 60_000;

const notice: Record<Language, { title: string; body: string }> = {
  'zh-CN': { title: 'Harbel 意外退出，已重新启动', body: '未完成的传输请重试。' },
  'en-US': { title: 'Harbel restarted after a failure', body: 'Retry unfinished transfers.' },
};

interface Failures {
  /** Those of the last ten minutes. */
  times: number[];
  isUntold: boolean;
}

/** When the browser ends by itself, the client starts anew and says so, but not over and over. */
export class BrowserFailures {
  private readonly file: string;

  constructor(
    private readonly needs: {
      app: Pick<ShellApp, 'childProcessGone' | 'relaunch'>;
      userData: string;
      notificationPopup: Pick<NotificationPopup, 'show'>;
      quit: Pick<GracefulQuit, 'isQuitting'>;
      language(): Language;
    },
  ) {
    this.file = path.join(needs.userData, 'browserFailures.json');
  }

  watch(): Stop {
    const { app, quit } = this.needs;
    return app.childProcessGone.on(kind => {
      if (kind !== 'browser' || quit.isQuitting()) return;
      const { times } = this.read();
      if (times.length >= mostStarts) return;
      try {
        // What can't be counted must not be repeated.
        this.write({ times: [...times, Date.now()], isUntold: true });
        app.relaunch();
      } catch (error) {
        log.error('the client does not start anew:', error);
      }
    });
  }

  /** Once after such a start. */
  tell(): void {
    const { times, isUntold } = this.read();
    if (!isUntold) return;
    try {
      this.write({ times, isUntold: false });
    } catch (error) {
      log.warn('the failure will be told again:', error);
    }
    const { notificationPopup, language } = this.needs;
    notificationPopup.show({ id: 'restarted', duration: 0, ...notice[language()] });
  }

  private write(record: Failures): void {
    writeFileWhole(this.file, JSON.stringify(record));
  }

  private read(): Failures {
    try {
      const { times, isUntold } = JSON.parse(readFileSync(this.file, 'utf8'));
      const isRecent = (time: number) => Math.abs(Date.now() - time) < withinMs;
      return { times: times.filter(isRecent), isUntold };
    } catch {
      return { times: [], isUntold: false };
    }
  }
}
