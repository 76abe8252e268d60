import type { Theme } from '../../common/settings';
import type { Shell, ShellView, ShellWindow } from '../../shell/types';
import type { StartupTrace } from '../lifecycle/StartupTrace';
import { createFrameWindow } from './createFrameWindow';
import { closeAddress, startupPage } from './startupPage';

/** What a person sees until the main window is ready; its window then becomes the main window's frame. */
export interface StartupWindow {
  readonly window: ShellWindow;
  /** Takes the window over: from now on the new owner decides when it shows. */
  adopt(): void;
  /** Takes the start-up page away. */
  dismiss(): void;
  /** Ends when the page is painted, or never will be. */
  readonly shown: Promise<void>;
}

interface StartupWindowNeeds {
  shell: Shell;
  icon: string;
  frameColour(): string;
  trace: StartupTrace;
}

export function createStartupWindow(needs: StartupWindowNeeds, theme: Theme): StartupWindow {
  const { shell, trace } = needs;
  const window = createFrameWindow(needs);
  const view = addStartupPage(window, shell.app.name, theme);
  const { page } = view;
  let adopted = false;
  let dismissed = false;

  const dismiss = () => {
    if (dismissed) return;
    dismissed = true;
    if (!page.destroyed) view.remove();
  };

  const shown = new Promise<void>(resolve => {
    window.closed.once(() => {
      dismiss();
      resolve();
    });
    page.loadFailed.once(() => {
      trace.markStartup('startup-window-load-failed');
      resolve();
    });
    page.loaded.once(async () => {
      if (!window.destroyed && !dismissed && !adopted) {
        // Else Escape reaches the frame and not this page.
        page.focus();
        window.show();
        trace.markStartup('startup-window-shown');
        const painted = await page.painted().then(
          () => true,
          () => false,
        );
        if (painted) trace.markStartup('startup-window-painted');
      }
      resolve();
    });
  });
  return {
    window,
    adopt() {
      adopted = true;
      if (!window.destroyed && !window.visible) window.show();
    },
    dismiss,
    shown,
  };
}

/** Covers the window with the start-up page, by which it can be closed. */
export function addStartupPage(window: ShellWindow, name: string, theme: Theme): ShellView {
  const view = window.addView({ content: 'own', place: 'top' });
  const { page } = view;
  page.navigationWanted.on((navigation, url) => {
    navigation.hold();
    if (url === closeAddress) window.close();
  });
  page.keyDown.on(({ key }) => {
    if (key === 'Escape') window.close();
  });
  page.load(startupPage(name, theme));
  return view;
}
