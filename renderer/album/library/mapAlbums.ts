import { unknownSize } from '../../../common/diskItem';
import type { Loose } from '../../../common/wire/command';
import type { LibFileEntry, PicGroup } from '../../../common/wire/harbelFileLibClient';
import { normalizeThumbUrl } from '../../foundation/helpers/thumbUrl';
import { needed } from '../../foundation/request/needed';
import { type AlbumGroup, type AlbumPhoto, photoKey } from '../records';

/** An empty `https_url` says that there is none. */
const thumbUrlOf = (info: Loose<LibFileEntry>['ext_info']): string =>
  normalizeThumbUrl(info?.https_url ?? info?.thumb_url ?? '');

export function mapAlbumGroup(group: Loose<PicGroup>): AlbumGroup {
  const { total_count: totalCount = 0, pic_count: picCount = 0, video_count: videoCount = 0 } = group;
  return {
    // 0 holds the photos that are in no album, and some services leave out whatever is zero.
    groupId: group.group_id ?? 0,
    groupName: group.group_name ?? '',
    totalCount: totalCount > 0 ? totalCount : picCount + videoCount,
    picCount,
    videoCount,
    coverUrl: thumbUrlOf(group.file_item?.ext_info),
    // Some services write it as a number, and then the albums that are kept for the next time would count as damaged.
    topFlag: Boolean(group.top_flag),
  };
}

export function mapAlbumPhoto({ ext_info: info, ...file }: Loose<LibFileEntry>): AlbumPhoto {
  const id = { fileId: needed(file.file_id), pdirKey: file.pdir_key ?? '' };
  return {
    key: photoKey(id),
    ...id,
    filename: file.filename ?? '',
    fileSize: file.file_size ?? unknownSize,
    thumbUrl: thumbUrlOf(info),
    width: info?.width ?? 0,
    height: info?.height ?? 0,
    ctime: file.file_ctime ?? 0,
    ...(file.ppdir_key !== undefined && { ppdirKey: file.ppdir_key }),
    ...(info?.take_time !== undefined && { takeTime: info.take_time }),
  };
}
