import type { Theme } from '../../common/settings';
import type { Shell, ShellWindow } from '../../shell/types';
import { bringWindowToFront } from '../windows/bringWindowToFront';
import {
  exitAddress,
  type MandatoryWindowOptions,
  renderMandatoryUpdatePage,
  restartAddress,
} from './mandatoryUpdatePage';

interface WindowNeeds {
  shell: Pick<Shell, 'app' | 'windows'>;
  icon: string;
  /** Of the style sheets and the logo. */
  lookFolder: string;
  theme(): Theme;
  frameColour(): string;
}

/** Covers the whole client until the person has chosen how to leave it. */
export async function showMandatoryUpdateWindow(
  { shell, icon, lookFolder, theme, frameColour }: WindowNeeds,
  asked: MandatoryWindowOptions,
): Promise<'restart' | 'exit'> {
  const { app, windows } = shell;
  const others = windows.all().filter(each => each.visible);
  const widest = others.sort((a, b) => b.bounds.width - a.bounds.width)[0]?.bounds;
  const window = windows.create({
    ...(widest
      ? { width: widest.width, height: widest.height, position: { x: widest.x, y: widest.y } }
      : { width: 1280, height: 800 }),
    title: 'Valdren Harbel',
    icon,
    background: frameColour(),
    content: 'outside',
  });
  const page = window.page!;
  const hide = (other: ShellWindow) => {
    if (other === window) return;
    other.hide();
    if (window.visible) bringWindowToFront(window);
  };
  const stopHiding = windows.shown.on(hide);
  window.closed.once(stopHiding);

  const answer = new Promise<'restart' | 'exit'>(resolve => {
    window.closed.once(() => resolve('exit'));
    window.closeRequested.on(request => {
      request.hold();
      resolve('exit');
    });
    page.navigationWanted.on((navigation, url) => {
      navigation.hold();
      if (url === exitAddress) resolve('exit');
      if (url === restartAddress && !asked.unavailable) resolve('restart');
    });
    page.loadFailed.once(() => resolve('exit'));
    app.pageGone.on(gone => gone === page && resolve('exit'));
  });
  window.readyToShow.once(() => {
    window.show();
    window.focus();
    page.focus();
    for (const other of others) hide(other);
  });
  const options = {
    ...asked,
    chinese: systemLanguage().startsWith('zh'),
    dark: theme() === 'dark',
    version: app.version,
  };
  const html = renderMandatoryUpdatePage(options, lookFolder);
  page.load(`data:text/html;charset=utf-8,${encodeURIComponent(html)}`);
  return answer;
}

function systemLanguage(): string {
  const { LC_ALL, LC_MESSAGES, LANG } = process.env;
  return (LC_ALL || LC_MESSAGES || LANG || '').toLowerCase();
}
