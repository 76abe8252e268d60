import { translate } from '../../foundation/i18n/i18n';
import type { MenuItem } from '../../kit';
import type { NoteItem } from '../records';
import type { NoteActions } from './useNoteActions';

interface NoteMenuOptions {
  /** The note is a deleted one. */
  isRecycle: boolean;
  actions: NoteActions;
  /** Of its title. */
  startEditing: (key: string) => void;
}

/** What can be done with a note of the list. */
export const noteMenuOf = (
  note: NoteItem,
  { isRecycle, actions, startEditing }: NoteMenuOptions,
): MenuItem[] =>
  isRecycle
    ? [
        {
          key: 'restore',
          label: translate('还原'),
          icon: 'undo',
          onClick: () => void actions.restore(note),
        },
        {
          key: 'clear',
          label: translate('永久删除'),
          icon: 'delete',
          danger: true,
          extra: 'Delete',
          onClick: () => actions.askToClear(note),
        },
      ]
    : [
        { key: 'share', label: translate('分享'), icon: 'share', onClick: () => void actions.share(note) },
        {
          key: 'rename',
          label: translate('重命名'),
          icon: 'edit',
          extra: 'F2',
          onClick: () => startEditing(note.key),
        },
        {
          key: 'group',
          label: translate('更改分组'),
          icon: 'folder-move',
          onClick: () => actions.changeGroup(note),
        },
        { key: 'line', type: 'separator' },
        {
          key: 'delete',
          label: translate('删除'),
          icon: 'delete',
          danger: true,
          extra: 'Delete',
          onClick: () => actions.askToDelete(note),
        },
      ];
