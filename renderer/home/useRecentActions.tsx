import { useFileFeatures } from '../drive/fileFeatures';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedEntry } from '../feed/records';
import type { useRecentFeed } from '../feed/useRecentFeed';
import { withRefusals } from '../fileList/fileMenus';
import { useEditedName } from '../fileList/rows/useEditedName';
import { DeleteSelectedDialog } from '../files/DeleteSelectedDialog';
import { detailsOf } from '../files/itemDetails';
import { useFileActions } from '../files/useFileActions';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import { DeleteWithNotesDialog } from './DeleteWithNotesDialog';
import { toRecentDiskItem } from './toRecentDiskItem';
import { useOpenEntry } from './useOpenEntry';
import { useSelectedNotes } from './useSelectedNotes';
import { useGroupActions, useWholeGroups } from './useWholeGroups';

interface RecentActionsOptions {
  feed: ReturnType<typeof useRecentFeed>;
  /** The selected rows. */
  entries: readonly RecentFeedEntry[];
  selected: ReadonlySet<string>;
  clearSelection: () => void;
}

/** No folder is open here: whoever uploads something chooses one. */
const noPath: [] = [];

/** What can be done with the selected rows and with the page, and the dialogs that belong to it. */
export function useRecentActions({ feed, entries, selected, clearSelection }: RecentActionsOptions) {
  const opening = useOpenEntry(feed);
  const { openFolder, openEntry } = opening;
  const groups = useWholeGroups({ entries, selected, loadFeedFiles: feed.loadFeedFiles });
  const { items } = groups;
  const { notes, saveNotes, removeNotes } = useSelectedNotes(entries);
  const files: SelectedFiles = {
    selected: items,
    notes,
    path: noPath,
    isNarrowed: true,
    announcesTransfers: true,
    refresh: feed.reload,
    clearSelection,
  };

  const { editedId, draft, startEditing, stopEditing, resumeEditing } = useEditedName();
  const features = useFileFeatures(files);
  const own = useFileActions({
    ...files,
    describe: items => detailsOf(items, { label: translate('所在目录'), value: translate('Harbel') }),
    DeleteDialog: notes.length ? DeleteWithNotesDialog : DeleteSelectedDialog,
    removeNotes,
    onOpen: () => openEntry(entries[0]!),
    onRename: () => startEditing(feedEntryKey(entries[0]!)),
  });

  const { share, collect, convertPdf } = features.actions;
  const isOneRow = entries.length === 1;
  const hide = async () => {
    const isHidden = await attempt(() => feed.hideItems.runOrThrow(entries.map(({ feedId }) => feedId)));
    if (!isHidden) return;
    showToast(translate('已隐藏 {{count}} 项', { count: entries.length }));
    clearSelection();
  };
  const locate = () => {
    const [item] = items;
    if (item?.isDir) openFolder({ targetDirKey: item.key, targetDirName: item.name });
    else if (item?.parentKey) openFolder({ targetDirKey: item.parentKey });
  };
  const actions = useGroupActions(
    {
      ...own.actions,
      // One row may stand for several pictures.
      open: own.actions.open && { ...own.actions.open, disabled: !isOneRow },
      move: undefined,
      locate: { label: translate('跳转到目录'), icon: 'jump', onClick: locate },
      hide: { label: translate('隐藏'), icon: 'browse-off', onClick: () => void hide() },
      ...features.actions,
      share: share && {
        ...share,
        onClick: () => void attempt(saveNotes).then(isSaved => isSaved && share.onClick()),
      },
      // Only the folder's own place shows whether it collects already.
      collect:
        collect && isOneRow
          ? { ...collect, onClick: () => openFolder({ targetDirKey: items[0]!.parentKey }) }
          : undefined,
      convertPdf: isOneRow ? convertPdf : undefined,
    },
    groups,
  );

  return {
    ...opening,
    actions: withRefusals(actions, notes.length > 0),
    takeDropped: features.takeDropped,
    leaving: own.leaving,
    naming: {
      editedId,
      draft,
      cancel: stopEditing,
      commit(entry: RecentFeedEntry, name: string): void {
        const onRefused = (name: string) => resumeEditing(feedEntryKey(entry), name);
        if (entry.kind === 'aggregated-photos' || own.rename(toRecentDiskItem(entry), name, onRefused))
          stopEditing();
      },
    },
    dialogs: (
      <>
        {opening.preview}
        {own.dialogs}
        {features.dialogs}
      </>
    ),
  };
}
