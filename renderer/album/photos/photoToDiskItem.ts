import type { DiskItem } from '../../../common/diskItem';
import { extOfName } from '../../foundation/helpers/fileTypes';
import { type AlbumPhoto, photoTime } from '../records';

/** The photo as the drive knows it, for whatever is done with it. */
export const photoToDiskItem = (photo: AlbumPhoto): DiskItem => ({
  key: photo.fileId,
  parentKey: photo.pdirKey,
  grandParentKey: photo.ppdirKey,
  name: photo.filename,
  isDir: false,
  size: photo.fileSize,
  modifyTime: photoTime(photo),
  fileType: extOfName(photo.filename),
  thumbUrl: photo.thumbUrl,
});
