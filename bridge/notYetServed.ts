import type { Channel } from './channel';
import { channels } from './channels';

type Served =
  Channel<'request', never, unknown> | Channel<'send', never, unknown> | Channel<'sync', never, unknown>;

/** Operations that still want a handler. Whoever serves one strikes it out here. */
export const notYetServed: readonly Served[] = [channels.diag.mirrorP0, channels.diag.getPreviousCleanExit];
