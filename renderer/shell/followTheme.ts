import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';
import { applyTheme } from './windowChrome';

/** Shows the theme of the settings, and each change of it. */
export async function followTheme(): Promise<void> {
  vdBridge.ipc.on(channels.settings.themeChanged, applyTheme);
  applyTheme(await vdBridge.ipc.invoke(channels.settings.getTheme).catch(() => 'light'));
}
