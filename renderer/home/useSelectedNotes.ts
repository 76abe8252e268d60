import { useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { RecentFeedEntry } from '../feed/records';
import { useNotes } from '../note/service/useNotes';
import { toRecentDiskItem } from './toRecentDiskItem';

/** The notes among the selected rows, each once, and what is done with all of them. */
export function useSelectedNotes(entries: readonly RecentFeedEntry[]) {
  const { saveNote, deleteNote } = useNotes();
  const notes = useMemo(() => {
    const found = entries.flatMap(entry =>
      entry.kind === 'note' ? [[entry.entryId, toRecentDiskItem(entry)] as const] : [],
    );
    return [...new Map(found).values()];
  }, [entries]);
  return {
    notes,
    async saveNotes(): Promise<void> {
      for (const { key } of notes) await saveNote.runOrThrow(key);
    },
    async removeNotes(removed: readonly DiskItem[]): Promise<void> {
      for (const { key } of removed) await deleteNote.runOrThrow(key);
    },
  };
}
