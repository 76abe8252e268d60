import type { ReactNode } from 'react';
import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedEntry, RecentFeedItem } from '../feed/records';
import { FileListRow } from '../fileList/controls/FileListRow';
import { typeLabelOf } from '../fileList/kinds/fileKinds';
import { toDiskRow } from '../fileList/kinds/fileRow';
import { formatSize } from '../fileList/kinds/formatSize';
import { type DayBounds, formatListTime } from '../fileList/kinds/listTime';
import { translate } from '../foundation/i18n/i18n';
import { RecentPictures } from './RecentPictures';
import { recentActionText } from './recentTexts';
import { toRecentDiskItem } from './toRecentDiskItem';

interface RecentRowProps {
  entry: RecentFeedEntry;
  rowIndex: number;
  bounds: DayBounds;
  selected: boolean;
  dimmed: boolean;
  nameField?: ReactNode;
  progressSlot?: ReactNode;
  onToggle: (id: string) => void;
  onPictureClick: (picture: RecentFeedItem, others: readonly RecentFeedItem[]) => void;
}

/** One thing that was done: with a file or folder, or with several pictures, which stand below it. */
export function RecentRow({ entry, bounds, onPictureClick, ...row }: RecentRowProps) {
  const id = feedEntryKey(entry);
  const action = recentActionText(entry);
  if (entry.kind === 'aggregated-photos') {
    const { totalCount, feedMtime } = entry;
    return (
      <FileListRow
        {...row}
        id={id}
        name={translate('{{totalCount}}张图片', { totalCount })}
        fileTypeKind="image"
        timeText={`${formatListTime(feedMtime, bounds)}\u2002${action}`}
        typeText="-"
        sizeText="-"
        below={<RecentPictures group={entry} onPictureClick={onPictureClick} />}
      />
    );
  }
  const { kind, size, feedMtime, mtime } = entry;
  return (
    <FileListRow
      {...toDiskRow(toRecentDiskItem(entry), undefined, bounds)}
      {...row}
      {...(kind === 'note' && { fileTypeKind: 'note', typeText: typeLabelOf('note') })}
      id={id}
      timeText={`${formatListTime(feedMtime || mtime, bounds)}\u2002${action}`}
      sizeText={size ? formatSize(size) : '-'}
    />
  );
}
