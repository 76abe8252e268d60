import type { ReactNode } from 'react';
import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedEntry } from '../feed/records';
import { FileListRow } from '../fileList/controls/FileListRow';
import { typeLabelOf } from '../fileList/kinds/fileKinds';
import { kindWithoutCode, toDiskRow } from '../fileList/kinds/fileRow';
import { formatSize } from '../fileList/kinds/formatSize';
import { type DayBounds, formatListTime } from '../fileList/kinds/listTime';
import { translate } from '../foundation/i18n/i18n';
import { RecentPictures } from './RecentPictures';
import { toRecentDiskItem } from './toRecentDiskItem';

interface RecentFileRowProps {
  entry: RecentFeedEntry;
  rowIndex: number;
  bounds: DayBounds;
  progressSlot?: ReactNode;
}

/** A file, folder or group of pictures, without what was done with it. */
export function RecentFileRow({ entry, rowIndex, bounds, progressSlot }: RecentFileRowProps) {
  const id = feedEntryKey(entry);
  if (entry.kind === 'aggregated-photos') {
    return (
      <FileListRow
        id={id}
        rowIndex={rowIndex}
        name={translate('{{totalCount}} 张照片', { totalCount: entry.totalCount })}
        fileTypeKind="image"
        timeText={formatListTime(entry.feedMtime, bounds)}
        typeText=""
        sizeText="-"
        below={<RecentPictures group={entry} />}
      />
    );
  }
  const row = toDiskRow(toRecentDiskItem(entry), undefined, bounds);
  const fileTypeKind = entry.kind === 'note' ? 'note' : kindWithoutCode(row);
  return (
    <FileListRow
      {...row}
      id={id}
      rowIndex={rowIndex}
      fileTypeKind={fileTypeKind}
      typeText={typeLabelOf(fileTypeKind, entry.kind === 'note' ? undefined : row.ext)}
      timeText={formatListTime(entry.feedMtime || entry.mtime, bounds)}
      sizeText={entry.kind === 'file' && entry.size !== undefined ? formatSize(entry.size) : ''}
      progressSlot={progressSlot}
    />
  );
}
