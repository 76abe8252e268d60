import type { WindowNetwork } from './network/windowNetwork';
import type { Session } from './protocol';

/** A window of the browser, ready to be spoken to. */
export interface Target {
  id: string;
  url: string;
  session: Session;
  browser: Session;
  network: WindowNetwork;
  /** The document that the window was opened with is there. */
  loaded: Promise<void>;
}
