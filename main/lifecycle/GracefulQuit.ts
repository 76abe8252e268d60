import type { Stop } from '../../shell/signal';
import type { ShellApp, ShellPage } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { closePagesForQuit } from './closePagesForQuit';
import { settledWithin } from './settledWithin';

const log = createMainLogger('quit');

/**
 * How long the pages may be silent while they save, and how long that may take in all. How long the rest may take: the
 * engines to end, and the service to answer.
 */
const usualLimits = { silenceMs: 3000, longestMs: 60_000, restMs: 5000 };
/** Desktops wait seven seconds in all, and closing the windows comes after this. */
const logOutLimits = { silenceMs: 2500, longestMs: 2500, restMs: 2500 };

export interface QuitCallbacks {
  /** Something has to end in order, even without pages. */
  isBusy(): boolean;
  /** Before the pages are asked to close. */
  begin(): void;
  /** Hides the windows and ends the work behind them; true when the transfer engines have confirmed their end. */
  hideAndEnd(): Promise<boolean>;
  /** Ends when the service has answered what pages have asked it to change. */
  changesAnswered(): Promise<true>;
  /** After a confirmed end. */
  checkpointSaved(): void;
}

/**
 * Holds the first quit request until the pages have saved, the engines have ended and the service has answered, then
 * asks again.
 */
export class GracefulQuit {
  private quitting = false;
  private quitPages: () => ShellPage[] = () => [];
  private state: 'idle' | 'flushing' | 'done' = 'idle';

  constructor(
    private readonly app: Pick<ShellApp, 'quit' | 'quitRequested' | 'sessionIsEnding'>,
    private readonly callbacks: QuitCallbacks,
    private readonly limits = usualLimits,
  ) {}

  isQuitting(): boolean {
    return this.quitting;
  }

  setQuitting(quitting: boolean): void {
    this.quitting = quitting;
  }

  /** Which pages save before a quit. */
  setQuitFlushPages(quitPages: () => ShellPage[]): void {
    this.quitPages = quitPages;
  }

  installGracefulQuit(): Stop {
    return this.app.quitRequested.on(request => {
      if (this.state === 'done') return;
      if (this.state === 'flushing') {
        request.hold();
        return;
      }
      const pages = this.quitPages().filter(page => !page.destroyed);
      if (!pages.length && !this.callbacks.isBusy()) {
        this.state = 'done';
        return;
      }
      request.hold();
      this.state = 'flushing';
      this.flush(pages).then(() => {
        this.state = 'done';
        this.app.quit();
      });
    });
  }

  private async flush(pages: ShellPage[]): Promise<void> {
    const { restMs, ...pagesLimits } = this.app.sessionIsEnding ? logOutLimits : this.limits;
    try {
      this.callbacks.begin();
      const haveClosed = await closePagesForQuit(pages, pagesLimits);
      if (!haveClosed)
        log.warn(`pages were still busy after ${pagesLimits.silenceMs} ms and may not have saved`);
      const answered = settledWithin(this.callbacks.changesAnswered(), restMs);
      const confirmed = await settledWithin(this.callbacks.hideAndEnd(), restMs);
      if (confirmed) this.callbacks.checkpointSaved();
      if (!(await answered)) log.warn(`changes weren't answered within ${restMs} ms and may not be made`);
    } catch (error) {
      // Whatever went wrong, the person wants to quit.
      log.error('saving before the quit failed:', error);
    }
  }
}
