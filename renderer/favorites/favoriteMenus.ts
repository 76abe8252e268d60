import { type FileActions, groupActions, pickActions } from '../fileList/fileMenus';

const onBar = ['turboDownload', 'download', 'share', 'favorite'] as const;
const behindMore = ['move', 'addToGroup', 'moveToSafe', 'delete', 'rename', 'details'] as const;
const selectionMenu = [
  onBar,
  ['move', 'addToGroup', 'moveToSafe'],
  ['delete', 'rename'],
  ['details'],
] as const;

export const favoriteMenusOf = (actions: FileActions) => ({
  bar: pickActions(onBar, actions),
  more: pickActions(behindMore, actions),
  selection: groupActions(selectionMenu, actions),
});
