import type { DiskItem } from '../../../common/diskItem';
import { extOfName } from '../../foundation/helpers/fileTypes';
import { extOfItem, type FileKind, fileKindOfItem, typeLabelOf } from './fileKinds';
import { formatSize } from './formatSize';
import { type DayBounds, formatListDateTime, formatListTime } from './listTime';

/** What a list shows of one file or folder. */
export interface FileRow {
  id: string;
  name: string;
  sizeText: string;
  typeText: string;
  timeText: string;
  fileTypeKind: FileKind;
  ext?: string;
  /** Absent where nobody knows yet. */
  favorited?: boolean;
  thumbSrc?: string;
  iconVariant?: 'inbox';
}

export const sizeTextOf = (isDir: boolean, size: number | undefined): string =>
  isDir && !size ? '-' : formatSize(size);

export function toDiskRow(item: DiskItem, favorites?: ReadonlySet<string>, bounds?: DayBounds): FileRow {
  const fileTypeKind = fileKindOfItem(item);
  const ext = extOfItem(item);
  return {
    id: item.key,
    name: item.name,
    sizeText: sizeTextOf(item.isDir, item.size),
    typeText: typeLabelOf(fileTypeKind, ext),
    timeText: item.modifyTime ? formatListDateTime(item.modifyTime, bounds) : '',
    fileTypeKind,
    ext,
    favorited: favorites?.has(item.key),
    thumbSrc: item.thumbUrl,
    iconVariant: item.isDir && item.inboxKey ? 'inbox' : undefined,
  };
}

/** For lists that tell only the day of older files. */
export const dayTextOf = ({ modifyTime }: DiskItem, bounds?: DayBounds): string =>
  modifyTime ? formatListTime(modifyTime, bounds) : '';

/** For lists in which source code is nothing special. */
export const kindWithoutCode = ({ fileTypeKind, ext }: FileRow): FileKind =>
  fileTypeKind === 'html' && !ext?.startsWith('htm') ? 'unknown' : fileTypeKind;

export interface ArchiveRowSource {
  path: string;
  name: string;
  size: number;
  isDir: boolean;
}

/** An entry of an archive that is shown like a folder. Archives tell no times. */
export function toArchiveRow({ path, name, size, isDir }: ArchiveRowSource): FileRow {
  const item = {
    key: path,
    parentKey: '',
    name,
    isDir,
    size,
    modifyTime: 0,
    fileType: extOfName(name) ?? '',
  };
  return { ...toDiskRow(item), timeText: '-' };
}
