import type { Ref } from 'react';
import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedEntry } from '../feed/records';
import type { useRecentFeed } from '../feed/useRecentFeed';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import type { ListRows } from '../fileList/rows/useListRows';
import type { RowSelection } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { NameField } from '../kit';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import { DayList } from './DayList';
import { RecentRow } from './RecentRow';
import { homeDayLabel } from './recentTexts';
import type { useRecentActions } from './useRecentActions';
import type { RecentLine } from './useRecentLines';

interface RecentListProps {
  feed: ReturnType<typeof useRecentFeed>;
  lines: readonly RecentLine[];
  rows: ListRows<RecentFeedEntry>;
  selection: RowSelection;
  recent: ReturnType<typeof useRecentActions>;
  onMenu: (position: { x: number; y: number }) => void;
  toTop: Ref<(behavior: ScrollBehavior) => void>;
}

export function RecentList({ recent, ...list }: RecentListProps) {
  const { openEntry, openFile, prelaunchPlayer, naming, leaving } = recent;
  const { selection } = list;
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  const drawRow = (entry: RecentFeedEntry, rowIndex: number) => {
    const id = feedEntryKey(entry);
    const file = entry.kind === 'aggregated-photos' ? undefined : entry;
    return (
      <RecentRow
        key={id}
        entry={entry}
        rowIndex={rowIndex}
        bounds={bounds}
        selected={selection.selected.has(id)}
        dimmed={file !== undefined && leaving.has(file.entryId)}
        progressSlot={file && openProgressOf(file.entryId)}
        nameField={
          file &&
          id === naming.editedId && (
            <NameField
              value={file.name}
              label={translate('重命名')}
              select={file.kind === 'dir' || file.valdrenDocsUrl ? 'all' : 'stem'}
              draft={naming.draft}
              onCommit={name => naming.commit(file, name)}
              onCancel={naming.cancel}
            />
          )
        }
        onToggle={selection.toggle}
        onPictureClick={(picture, others) => openFile(picture, () => others)}
      />
    );
  };
  return (
    <DayList
      {...list}
      labelOf={homeDayLabel}
      drawRow={drawRow}
      onClick={prelaunchPlayer}
      onOpen={openEntry}
    />
  );
}
