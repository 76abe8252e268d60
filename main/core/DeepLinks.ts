import type { ShellApp, ShellPage } from '../../shell/types';

/** Links from the browser into the client, and the way to its main window. */
export class DeepLinks {
  private focuser: (() => boolean) | null = null;

  constructor(private readonly app: ShellApp) {}

  registerDeepLinks(): void {
    this.app.secondLaunch.on(() => this.focusMainWindow());
  }

  /** The page that gets the links; null while there is none that listens. */
  setMainTabSource(_source: () => ShellPage | null): void {}

  flushPendingDeepLinks(): void {}

  setMainWindowFocuser(focuser: () => boolean): void {
    this.focuser = focuser;
  }

  /** Answers false when there is no main window. */
  focusMainWindow(): boolean {
    return this.focuser?.() ?? false;
  }
}
