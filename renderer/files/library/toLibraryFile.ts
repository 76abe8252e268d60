import { type DiskItem, unknownSize } from '../../../common/diskItem';
import type { Loose } from '../../../common/wire/command';
import type { LibFileEntry } from '../../../common/wire/harbelFileLibClient';
import type { LibraryFile } from '../../fileList/kinds/LibraryFile';
import { extOfName, onlineDocKindOf, onlineDocUrlOf } from '../../foundation/helpers/fileTypes';
import { normalizeThumbUrl } from '../../foundation/helpers/thumbUrl';
import { needed } from '../../foundation/request/needed';

export function toLibraryFile(entry: Loose<LibFileEntry>): LibraryFile {
  const { ext_info = {} } = entry;
  return {
    fileId: needed(entry.file_id),
    filename: entry.filename ?? '',
    size: entry.file_size ?? unknownSize,
    ctime: entry.file_ctime ?? 0,
    mtime: entry.file_mtime ?? 0,
    pdirKey: entry.pdir_key ?? '',
    ppdirKey: entry.ppdir_key ?? '',
    starTime: entry.star_time,
    signature: entry.signature ?? '',
    thumbUrl: normalizeThumbUrl(ext_info.thumb_url || ext_info.https_url || undefined),
    singer: ext_info.singer || undefined,
    album: ext_info.album || undefined,
    takeTime: ext_info.take_time,
    valdrenDocsUrl: onlineDocUrlOf(ext_info),
  };
}

/** The same file as the drive knows it, for whatever is done with it. */
export const libraryFileToDiskItem = (file: LibraryFile): DiskItem => ({
  key: file.fileId,
  parentKey: file.pdirKey,
  grandParentKey: file.ppdirKey,
  name: file.filename,
  isDir: false,
  size: file.size,
  modifyTime: file.mtime,
  fileType: file.valdrenDocsUrl ? onlineDocKindOf(file.valdrenDocsUrl) : extOfName(file.filename),
  thumbUrl: file.thumbUrl,
});
