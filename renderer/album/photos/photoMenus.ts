import { type FileActions, groupActions, pickActions } from '../../fileList/fileMenus';

const onBar = ['turboDownload', 'download', 'share', 'delete'] as const;
const ways = ['locate', 'addToGroup', 'moveToSafe', 'favorite'] as const;
const changes = ['setCover', 'changeAlbum', 'rename'] as const;
const selectionMenu = [
  ['turboDownload', 'download', 'share'],
  ways,
  [...changes, 'delete'],
  ['details'],
] as const;

export const photoMenusOf = (actions: FileActions) => ({
  bar: pickActions(onBar, actions),
  more: pickActions([...ways, ...changes, 'details'], actions),
  selection: groupActions(selectionMenu, actions),
});
