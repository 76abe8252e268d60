import { isRefreshKey } from '../../foundation/page/refreshGate';

type Keys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

export type FileShortcut =
  | 'onRefresh'
  | 'onOpenSettings'
  | 'onCloseWindow'
  | 'onDownload'
  | 'onRename'
  | 'onDelete'
  | 'onSelectAll'
  | 'onCopy'
  | 'onCut'
  | 'onPaste'
  | 'onPreview';

/** With Ctrl or Cmd, and without Shift. */
const withCommand: Partial<Record<string, FileShortcut>> = {
  w: 'onCloseWindow',
  d: 'onDownload',
  a: 'onSelectAll',
  c: 'onCopy',
  x: 'onCut',
  v: 'onPaste',
};
const alone: Partial<Record<string, FileShortcut>> = { F2: 'onRename', Enter: 'onPreview' };

const onSelected: readonly FileShortcut[] = ['onDownload', 'onRename', 'onDelete', 'onCopy', 'onCut'];

/** What a key does on a page of files. */
export function fileShortcutOf(keys: Keys, isMac: boolean): FileShortcut | undefined {
  const { key, ctrlKey, metaKey, shiftKey, altKey } = keys;
  if (isRefreshKey(keys)) return 'onRefresh';
  if (isMac ? key === 'Backspace' && metaKey : key === 'Delete') return 'onDelete';
  if (!ctrlKey && !metaKey) return shiftKey || altKey ? undefined : alone[key];
  if (key === ',') return 'onOpenSettings';
  return shiftKey ? undefined : withCommand[key.toLowerCase()];
}

/** Whether a key does something to the selected files, on any system. */
export const isForSelected = (keys: Keys): boolean =>
  [true, false].some(isMac => onSelected.includes(fileShortcutOf(keys, isMac)!));
