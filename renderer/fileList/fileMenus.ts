import type { ReactNode } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import type { MenuItem } from '../kit';
import type { BatchAction } from './controls/BatchActionBar';
import type { ViewMode } from './controls/ViewSwitch';
import type { FileShortcut } from './rows/fileShortcuts';

export interface FileAction extends Omit<BatchAction, 'key'> {
  danger?: boolean;
  /** Stands after the label in a menu, such as the key that does the same. */
  extra?: ReactNode;
}

/** Several ways of doing one thing, behind one entry of a menu. */
export type FileSubmenu = Required<Pick<MenuItem, 'label' | 'icon' | 'children'>>;

/** What can be done now, with the selected files or with the page. A menu leaves out what isn't there. */
export type FileActions = {
  [Key in FileActionKey]?: Key extends 'convertPdf' ? FileSubmenu : FileAction;
};

/** What a feature adds to the page: entries for the menus, and the dialogs behind them. */
export interface FileFeature {
  actions: FileActions;
  /** What becomes of local files and folders that are dropped on the page, or on a folder of the list. */
  takeDropped?: (paths: string[], folder?: DiskItem) => void;
  /** For Ctrl+V, which also says why nothing can be pasted where the menus leave the entry out. */
  paste?: () => void;
  /** The keys of items that were cut and wait to be pasted. */
  cutKeys?: ReadonlySet<string>;
  dialogs?: ReactNode;
}

type FileActionKey =
  | (typeof selectionMenu | typeof pageMenu)[number][number]
  | (typeof newMenu)[number]
  // Only albums have them.
  | 'setCover'
  | 'changeAlbum'
  // Only the safe box has it.
  | 'moveOut';

const onBar = ['turboDownload', 'download', 'share', 'delete'] as const;
const behindMore = [
  'collect',
  'favorite',
  'move',
  'locate',
  'rename',
  'addToGroup',
  'moveToSafe',
  'hide',
] as const;

/** In groups, with a line between them. */
const selectionMenu = [
  ['open', 'turboDownload', 'download', 'share'],
  ['copy', 'cut', 'paste'],
  behindMore,
  ['convertPdf', 'delete'],
  ['details'],
] as const;
const pageMenu = [
  ['refresh', 'switchView'],
  ['uploadFiles', 'uploadFolder', 'createFolder'],
  ['paste'],
] as const;

/** Below what the page itself makes. */
const newMenu = ['offlineDownload'] as const;

export const barActionsOf = (actions: FileActions) => pickActions(onBar, actions);
export const moreActionsOf = (actions: FileActions) => pickActions(behindMore, actions);
export const selectionMenuOf = (actions: FileActions) => groupActions(selectionMenu, actions);
export const newMenuOf = (actions: FileActions) => pickActions(newMenu, actions);
export const pageMenuOf = (actions: FileActions) => groupActions(pageMenu, actions);

export const pickActions = <Key extends FileActionKey>(keys: readonly Key[], actions: FileActions) =>
  keys.flatMap(key => {
    const action = actions[key];
    return action ? [{ key, ...action }] : [];
  });

export const groupActions = (
  groups: readonly (readonly FileActionKey[])[],
  actions: FileActions,
): MenuItem[] =>
  groups
    .map((keys): MenuItem[] => pickActions(keys, actions))
    .filter(items => items.length > 0)
    .flatMap((items, place) =>
      place ? [{ key: `line ${place}`, type: 'separator' as const }, ...items] : items,
    );

/** The keys that do the same as the menu of the selected files. */
export function fileKeysOf(
  actions: FileActions,
  selectedCount: number,
): Partial<Record<FileShortcut, () => void>> {
  const press = (action: FileAction | undefined) =>
    action && (() => selectedCount > 0 && !action.disabled && action.onClick());
  return {
    onPreview: press(actions.open),
    onRename: press(actions.rename),
    onDelete: press(actions.delete),
    onDownload: press(actions.download ?? actions.turboDownload),
    onCopy: press(actions.copy),
    onCut: press(actions.cut),
  };
}

/** For the menu of a page: shows its files the other way. */
export function viewActionOf(viewMode: ViewMode, onChange: (viewMode: ViewMode) => void): FileAction {
  return viewMode === 'grid'
    ? { label: translate('列表视图'), icon: 'view-list', onClick: () => onChange('list') }
    : { label: translate('缩略图视图'), icon: 'view-grid', onClick: () => onChange('grid') };
}

/** What notes don't take part in. */
const forFilesOnly = [
  'turboDownload',
  'download',
  'move',
  'locate',
  'rename',
  'addToGroup',
  'moveToSafe',
  'details',
] as const;

/** For lists that also hold notes and online documents: what those don't take part in stays there and says why. */
export function withRefusals(actions: FileActions, hasNotes: boolean): FileActions {
  const download: FileAction = {
    label: translate('下载'),
    icon: 'download',
    disabled: true,
    title: translate('在线文档不支持下载'),
    onClick() {},
  };
  const all = actions.download || actions.turboDownload ? actions : { ...actions, download };
  if (!hasNotes) return all;
  const refusal = { disabled: true, title: translate('笔记不支持该操作') };
  const refused = forFilesOnly.flatMap(key => {
    const action = all[key];
    return action ? [[key, { ...action, ...refusal }]] : [];
  });
  return { ...all, ...Object.fromEntries(refused) };
}
