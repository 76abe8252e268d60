import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Menu, Tooltip } from '../../kit';
import { useSelectedNote } from '../selectors';
import type { NoteActions } from './useNoteActions';

interface NotePageActionsProps {
  /** The notes are deleted ones. */
  isRecycle: boolean;
  actions: NoteActions;
}

/** What can be done with the open note, and the way to a new one. */
export function NotePageActions({ isRecycle, actions }: NotePageActionsProps) {
  const selected = useSelectedNote();
  const withNote = { disabled: !selected };
  if (isRecycle) {
    return (
      <>
        <Button {...withNote} icon="undo" onClick={() => void actions.restore(selected!)}>
          {translate('还原')}
        </Button>
        <Tooltip text={translate('永久删除')}>
          <Button {...withNote} icon="delete" onClick={() => actions.askToClear(selected!)}>
            {translate('删除')}
          </Button>
        </Tooltip>
      </>
    );
  }
  return (
    <>
      <Button {...withNote} icon="share" onClick={() => void actions.share(selected!)}>
        {translate('分享')}
      </Button>
      <Button {...withNote} icon="delete" onClick={() => actions.askToDelete(selected!)}>
        {translate('删除')}
      </Button>
      <NewNoteMenu create={actions.create} />
    </>
  );
}

function NewNoteMenu({ create }: Pick<NoteActions, 'create'>) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button ref={button} theme="primary" icon="add" menuOpen={isOpen} onClick={() => setOpen(!isOpen)}>
        {translate('新建')}
      </Button>
      <Menu
        open={isOpen}
        anchor={button}
        items={[
          {
            key: 'richtext',
            label: translate('新建笔记'),
            icon: 'file-text',
            onClick: () => void create('richtext'),
          },
          { key: 'markdown', label: 'Markdown', icon: 'file-edit', onClick: () => void create('markdown') },
        ]}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
