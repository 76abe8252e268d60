import { isTyping } from '../../foundation/page/isTyping';
import { allowRefreshNow } from '../../foundation/page/refreshGate';
import { usePageKeys } from '../../foundation/page/usePageKeys';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { isControl } from '../controls/rowEvents';
import { type FileShortcut, fileShortcutOf } from './fileShortcuts';

/** The keys of a page of files. */
export function useFileShortcuts(handlers: Partial<Record<FileShortcut, () => void>>): void {
  const isMac = usePlatform().os.platform === 'mac';
  usePageKeys(event => {
    const { target, key, defaultPrevented } = event;
    if (defaultPrevented || isTyping(target)) return;
    // Enter presses the button that has the focus.
    if (key === 'Enter' && target && isControl(target)) return;
    const shortcut = fileShortcutOf(event, isMac);
    const handler = shortcut && handlers[shortcut];
    if (!handler) return;
    event.preventDefault();
    if (shortcut !== 'onRefresh' || allowRefreshNow()) handler();
  });
}
