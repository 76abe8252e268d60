import type { Stop } from '../../shell/signal';
import type { ShellWindow } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { TabManager } from './TabManager';

/** Lets the settings window ask the main window's page for a cloud folder. */
export function registerCloudDirPicker(
  _registry: BridgeRegistry,
  _main: { window: ShellWindow; tabs: TabManager },
): Stop {
  return () => {};
}
