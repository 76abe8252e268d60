import { Signal } from '../../shell/signal';

/** Whatever works for the signed-in account, or keeps something of it, listens here. */
export class AccountSignals {
  readonly began = new Signal<[uid: string]>();
  /** The account's credential may still be there: whoever switches accounts can come back. */
  readonly ended = new Signal();
}
