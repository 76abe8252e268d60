import type { DiskItem } from '../../../common/diskItem';
import { extOfName, onlineDocKindOf } from '../../foundation/helpers/fileTypes';
import {
  extOfItem,
  type FileKind,
  fileKindOf,
  fileKindOfExt,
  fileKindOfItem,
  typeLabelOf,
} from './fileKinds';
import { formatSize } from './formatSize';
import type { LibraryFile } from './LibraryFile';
import { type DayBounds, formatListDateTime, formatListTime } from './listTime';

/** What a list shows of one file or folder. */
export interface FileRow<Source = DiskItem | LibraryFile> {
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
  source: 'disk' | 'library';
  raw: Source;
}

export const sizeTextOf = (isDir: boolean, size: number | undefined): string =>
  isDir && !size ? '-' : formatSize(size);

export function toDiskRow(
  item: DiskItem,
  favorites?: ReadonlySet<string>,
  bounds?: DayBounds,
): FileRow<DiskItem> {
  const fileTypeKind = fileKindOfItem(item);
  const ext = extOfItem(item);
  return {
    id: item.key,
    name: item.name,
    sizeText: sizeTextOf(item.isDir, item.size),
    typeText: typeLabelOf(fileTypeKind, ext),
    timeText: formatListDateTime(item.modifyTime, bounds),
    fileTypeKind,
    ext,
    favorited: favorites?.has(item.key),
    thumbSrc: item.thumbUrl,
    iconVariant: item.isDir && item.inboxKey ? 'inbox' : undefined,
    source: 'disk',
    raw: item,
  };
}

/** A file of a category view or of the favourites. */
export function toLibraryRow(file: LibraryFile, bounds?: DayBounds): FileRow<LibraryFile> {
  const ext = extOfName(file.filename);
  const fileTypeKind = file.valdrenDocsUrl
    ? fileKindOf(onlineDocKindOf(file.valdrenDocsUrl))
    : fileKindOfExt(ext);
  return {
    id: `${file.fileId}:${file.pdirKey}`,
    name: file.filename,
    sizeText: formatSize(file.size),
    typeText: typeLabelOf(fileTypeKind, ext),
    timeText: formatListTime(file.mtime, bounds),
    fileTypeKind,
    ext,
    thumbSrc: file.thumbUrl,
    source: 'library',
    raw: file,
  };
}

export interface ArchiveRowSource {
  path: string;
  name: string;
  size: number;
  isDir: boolean;
}

/** An entry of an archive that is shown like a folder. Archives tell no times. */
export function toArchiveRow({ path, name, size, isDir }: ArchiveRowSource): FileRow<DiskItem> {
  const raw = { key: path, parentKey: '', name, isDir, size, modifyTime: 0, fileType: extOfName(name) ?? '' };
  return { ...toDiskRow(raw), timeText: '-' };
}
