import type { ShellPage } from '../../shell/types';

/** Shift + Command or Control + I in the page. */
export function onDevToolsKey(page: ShellPage, toggle: () => void): void {
  page.keyDown.on(({ key, shift, control, meta }) => {
    if (key.toLowerCase() === 'i' && shift && (control || meta)) toggle();
  });
}

export function toggleDevTools(page: ShellPage): void {
  if (page.devToolsOpen) page.closeDevTools();
  else page.openDevTools();
}
