import type { LibFileEntry, PicGroup } from '../../../common/wire/harbelFileLibClient';
import { normalizeThumbUrl } from '../../foundation/helpers/thumbUrl';
import { type AlbumGroup, type AlbumPhoto, photoKey } from '../records';

/** An empty `https_url` says that there is none. */
const thumbUrlOf = (info: LibFileEntry['ext_info']): string =>
  normalizeThumbUrl(info?.https_url ?? info?.thumb_url ?? '');

export function mapAlbumGroup(group: PicGroup): AlbumGroup {
  const { total_count: totalCount = 0, pic_count: picCount = 0, video_count: videoCount = 0 } = group;
  return {
    groupId: group.group_id,
    groupName: group.group_name,
    totalCount: totalCount > 0 ? totalCount : picCount + videoCount,
    picCount,
    videoCount,
    coverUrl: thumbUrlOf(group.file_item?.ext_info),
    topFlag: group.top_flag,
  };
}

export function mapAlbumPhoto({ ext_info: info, ...file }: LibFileEntry): AlbumPhoto {
  const id = { fileId: file.file_id, pdirKey: file.pdir_key };
  return {
    key: photoKey(id),
    ...id,
    filename: file.filename,
    fileSize: file.file_size,
    thumbUrl: thumbUrlOf(info),
    width: info?.width ?? 0,
    height: info?.height ?? 0,
    ctime: file.file_ctime,
    ...(file.ppdir_key !== undefined && { ppdirKey: file.ppdir_key }),
    ...(info?.take_time !== undefined && { takeTime: info.take_time }),
  };
}
