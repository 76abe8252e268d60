import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';
import { applyTheme } from './windowChrome';

/** Shows the theme of the settings from the first frame on, and each change of it. */
export function followTheme(): void {
  vdBridge.ipc.on(channels.settings.themeChanged, applyTheme);
  applyTheme(vdBridge.ipc.invokeSync(channels.settings.getThemeSync));
}
