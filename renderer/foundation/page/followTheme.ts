import { channels } from '../../../bridge/channels';
import '../../../bridge/page/globals';
import { applyTheme } from './windowChrome';

/** Shows the theme of the settings, and each change of it. */
export function followTheme(): void {
  const root = document.documentElement;
  const show = (theme: unknown) => {
    applyTheme(theme);
    root.hidden = false;
  };
  // A light frame would flash in a dark window.
  root.hidden = true;
  vdBridge.ipc.on(channels.settings.themeChanged, show);
  vdBridge.ipc.invoke(channels.settings.getTheme).then(show, () => show('light'));
}
