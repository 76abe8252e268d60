import type { Channel } from '../../bridge/channel';
import type { ShellApp } from '../../shell/types';
import type { BridgeRegistry } from './registry';

/** Sends to every page there is: of windows, of tabs and of the tab bar. */
export function tellPages<Args extends unknown[]>(
  { app, registry }: { app: Pick<ShellApp, 'pages'>; registry: BridgeRegistry },
  channel: Channel<'push', Args>,
  ...args: Args
): void {
  for (const page of app.pages()) registry.push(page, channel, ...args);
}
