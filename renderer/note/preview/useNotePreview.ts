import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { failureText } from '../../foundation/network/failureText';
import { useRetries } from '../../foundation/network/useRetries';
import type { NotePreview } from '../records';
import { useNotes } from '../service/useNotes';

type Shown =
  { state: 'loading' } | { state: 'failed'; reason: string } | { state: 'read'; note: NotePreview };

/** Reads a note anew each time that it is opened. */
export function useNotePreview(isOpen: boolean, noteId: string) {
  const { loadNotePreview } = useNotes();
  const [shown, setShown] = useState<Shown>({ state: 'loading' });
  const turn = useRef(0);

  const load = async () => {
    const own = ++turn.current;
    const show = (next: Shown) => {
      // Another note may be open by now.
      if (own === turn.current) setShown(next);
    };
    show({ state: 'loading' });
    try {
      show({ state: 'read', note: (await loadNotePreview.runOrThrow(noteId))! });
    } catch (error) {
      show({ state: 'failed', reason: failureText(error) });
    }
  };
  const open = useEffectEvent(() => void load());
  useEffect(() => {
    if (!isOpen) return;
    open();
    return () => void (turn.current += 1);
  }, [isOpen, noteId]);
  const isFailed = isOpen && shown.state === 'failed';
  useRetries(isFailed ? 'failed' : shown.state === 'read' ? 'done' : 'other', load);
  return { shown, load };
}
