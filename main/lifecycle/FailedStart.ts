import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Language } from '../../common/settings';
import type { Shell } from '../../shell/types';
import { createMainLogger, logSink } from '../log/logger';
import { storageFailureOf } from '../storage/storageFailure';

const log = createMainLogger('main');

/** Ends a start that can't succeed, and says why: in the terminal and, where there is a display, in a window. */
export class FailedStart {
  private isTold = false;

  constructor(
    private readonly needs: {
      userData: string;
      hasDisplay: boolean;
      /** A desktop of its own, since the client's is perhaps what fails. */
      openShell(userData: string): Shell;
      language(): Language;
    },
  ) {}

  async tell(error: unknown): Promise<void> {
    if (this.isTold) return;
    this.isTold = true;
    // A trace helps only where the sentence can't.
    log.error('bootstrap failed:', storageFailureOf(error) === 'other' ? error : String(error));
    const sentence = explain(error, this.needs.userData);
    console.error(sentence['en-US']);
    await logSink.flush();
    if (!this.needs.hasDisplay) process.exit(1);
    const language = this.needs.language();
    await this.show(sentence[language], buttons[language]).catch(() => process.exit(1));
  }

  private async show(message: string, button: string): Promise<void> {
    const folder = mkdtempSync(path.join(tmpdir(), 'harbel-failed-'));
    process.on('exit', () => {
      process.exitCode = 1;
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    });
    const { app, dialogs } = this.needs.openShell(folder);
    app.startFailed.once(() => process.exit(1));
    await app.takeSingleInstanceLock();
    await dialogs.message({ type: 'error', message, buttons: [button] });
    app.quit();
  }
}

const buttons: Record<Language, string> = { 'zh-CN': '确定', 'en-US': 'OK' };

function explain(error: unknown, userData: string): Record<Language, string> {
  const { message = String(error) } = Object(error) as { message?: string };
  switch (storageFailureOf(error)) {
    case 'full':
      return {
        'zh-CN': 'Harbel 无法启动：磁盘已满，请清理出一些空间后再试。',
        'en-US': "Harbel can't start because the disk is full: free some space and start it again.",
      };
    case 'denied':
      return {
        'zh-CN': `Harbel 无法启动：当前用户无权使用它的数据文件夹，请取回所有权（sudo chown -R "$USER" '${userData}'）后再试。`,
        'en-US': `Harbel can't start because your user may not use all of its data folder: take it back with sudo chown -R "$USER" '${userData}', or name another one with --user-data-dir=DIR.`,
      };
    case 'other':
      return {
        'zh-CN': `Harbel 无法启动：${message}`,
        'en-US': `Harbel can't start: ${message}`,
      };
  }
}
