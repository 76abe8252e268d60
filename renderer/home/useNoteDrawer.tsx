import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { RecentFeedItem } from '../feed/records';
import { onDemand } from '../foundation/page/onDemand';
import { useNotes } from '../note/service/useNotes';

const NotePreviewDrawer = onDemand(
  async () => (await import('../note/preview/NotePreviewDrawer')).NotePreviewDrawer,
);

/** Shows a note over the page. Whoever calls it draws `drawer`. */
export function useNoteDrawer(onDeleted: () => unknown) {
  const navigate = useNavigate();
  const { selectNote } = useNotes();
  const [note, setNote] = useState<{ noteId: string; title: string }>();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  return {
    openNote({ entryId, name }: RecentFeedItem): void {
      setNote({ noteId: entryId, title: name });
      setOpen(true);
    },
    drawer: note && (
      <NotePreviewDrawer
        open={isOpen}
        note={note}
        onClose={close}
        onEdit={noteId => {
          close();
          selectNote(noteId);
          void navigate('/files/note');
        }}
        onDeleted={() => {
          close();
          onDeleted();
        }}
      />
    ),
  };
}
