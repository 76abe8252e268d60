import { channels } from '../../../bridge/channels';
import { usePlatform } from '../../foundation/platform/usePlatform';
import type { FileShortcut } from './fileShortcuts';
import { useFileShortcuts } from './useFileShortcuts';

/** The keys of a whole page of files: what it does itself, and what all such pages do. */
export function usePageShortcuts(handlers: Partial<Record<FileShortcut, () => void>>): void {
  const { ipc, window } = usePlatform();
  useFileShortcuts({
    onOpenSettings: () => void ipc.invoke(channels.settings.openSettings),
    onCloseWindow: () => void window.close(),
    ...handlers,
  });
}
