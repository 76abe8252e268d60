import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { noteServiceToken } from './NoteService';

/** In milliseconds after a sign-in. By then what the last page sent has arrived, or never will. */
const patience = 5000;

/** Sees to it that what was written outlives the page: it is kept when the page goes, and sent after the next sign-in. */
export class NoteSession {
  private timer?: ReturnType<typeof setTimeout>;
  private isSignedIn = false;

  constructor(private readonly container: ServiceContainer) {
    addEventListener('beforeunload', () => this.service.leave());
    // Whoever goes to another window may end the client there.
    addEventListener('blur', () => this.isSignedIn && this.service.keep());
  }

  readonly begin = (uid: string): void => {
    clearTimeout(this.timer);
    this.isSignedIn = Boolean(uid);
    if (uid) this.timer = setTimeout(() => void this.service.saveLeftOver(), patience);
  };

  private get service() {
    return this.container.resolve(noteServiceToken);
  }
}
