import { useNavigate } from 'react-router';
import type { RecentFeedEntry, RecentFeedItem } from '../feed/records';
import type { useRecentFeed } from '../feed/useRecentFeed';
import { archiveOpenState, type FilesNavState } from '../foundation/page/navigationBus';
import { previewTypeOf } from '../preview/previewTypeOf';
import { usePreview } from '../preview/usePreview';
import { toRecentDiskItem } from './toRecentDiskItem';
import { useNoteDrawer } from './useNoteDrawer';

/** Opens what was worked on where its kind is shown. Whoever calls it draws `preview`. */
export function useOpenEntry({ days, reload }: ReturnType<typeof useRecentFeed>) {
  const navigate = useNavigate();
  const { previewFile, prelaunchPlayer, preview } = usePreview();
  const { openNote, drawer } = useNoteDrawer(reload);
  const openFolder = (state: FilesNavState) => void navigate('/files/all', { state });

  /** Among the others, which can be leafed through. */
  const openFile = (file: RecentFeedItem, others: () => readonly RecentFeedItem[]) =>
    void previewFile(toRecentDiskItem(file), () => others().map(toRecentDiskItem));
  const listedFiles = () =>
    days.flatMap(({ entries }) => entries.filter(entry => entry.kind === 'file') as RecentFeedItem[]);

  const openEntry = (entry: RecentFeedEntry) => {
    if (entry.kind === 'aggregated-photos') {
      if (entry.files[0]) openFile(entry.files[0], () => entry.files);
      return;
    }
    const item = toRecentDiskItem(entry);
    if (entry.kind === 'dir') openFolder({ targetDirKey: item.key, targetDirName: item.name });
    else if (entry.kind === 'note') openNote(entry);
    else if (previewTypeOf(item) === 'compress') openFolder(archiveOpenState(item));
    else openFile(entry, listedFiles);
  };
  return {
    openFolder,
    openFile,
    openEntry,
    prelaunchPlayer(entry: RecentFeedEntry): void {
      if (entry.kind === 'file') prelaunchPlayer(toRecentDiskItem(entry));
    },
    preview: (
      <>
        {preview}
        {drawer}
      </>
    ),
  };
}
