import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Drawer, EllipsisText, LoadErrorState, Loading } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { useShareDialog } from '../../share/dialog/useShareDialog';
import { DeleteNoteDialog } from '../DeleteNoteDialog';
import { NoteText } from '../NoteText';
import { useNotes } from '../service/useNotes';
import { useNotePreview } from './useNotePreview';
import './NotePreviewDrawer.css';

interface NotePreviewDrawerProps {
  open: boolean;
  /** Its id is the service's. */
  note: { noteId: string; title: string } | undefined;
  onClose: () => void;
  onEdit: (noteId: string) => void;
  onDeleted: () => void;
}

/** Shows a note over another page, to be read. */
export function NotePreviewDrawer({ open, note, onClose, onEdit, onDeleted }: NotePreviewDrawerProps) {
  const title = note?.title || translate('无标题笔记');
  const { share, dialog: shareDialog } = useShareDialog();
  const { deleteNote } = useNotes();
  const [isDeleting, setDeleting] = useState(false);
  return (
    <Drawer
      open={open && note !== undefined}
      label={translate('笔记预览：{{title}}', { title })}
      onClose={onClose}
    >
      {note && (
        <div className="vd-note-drawer">
          <div className="vd-note-drawer__head">
            <Button variant="text" icon="chevron-right" onClick={onClose}>
              {translate('收起')}
            </Button>
            <Button icon="edit" onClick={() => onEdit(note.noteId)}>
              {translate('编辑')}
            </Button>
            <Button
              icon="share"
              onClick={() => share({ fileList: [], noteList: [note.noteId], shareName: title }, 'note')}
            >
              {translate('分享')}
            </Button>
            <Button theme="danger" variant="outline" icon="delete" onClick={() => setDeleting(true)}>
              {translate('删除')}
            </Button>
          </div>
          <h2 className="vd-note-drawer__title">
            <EllipsisText text={title} />
          </h2>
          <NoteBody isOpen={open} noteId={note.noteId} />
          {shareDialog}
          <DeleteNoteDialog
            open={isDeleting}
            onDelete={async () => {
              const isDeleted = await attempt(
                () => deleteNote.runOrThrow(note.noteId),
                translate('删除失败'),
              );
              if (!isDeleted) return;
              setDeleting(false);
              onDeleted();
            }}
            onClose={() => setDeleting(false)}
          />
        </div>
      )}
    </Drawer>
  );
}

function NoteBody({ isOpen, noteId }: { isOpen: boolean; noteId: string }) {
  const { shown, load } = useNotePreview(isOpen, noteId);
  if (shown.state === 'loading') return <Loading text={translate('加载中...')} />;
  if (shown.state === 'failed') {
    return <LoadErrorState message={translate('笔记加载失败')} hint={shown.reason} onRetry={load} />;
  }
  return <NoteText {...shown.note} />;
}
