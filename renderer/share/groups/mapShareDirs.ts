import { unknownSize } from '../../../common/diskItem';
import type { Loose } from '../../../common/wire/command';
import type {
  ShareDirDirEntry,
  ShareDirFileEntry,
  ShareDirGroupEntry,
  ShareDirUser,
} from '../../../common/wire/harbelShareDir';
import { onlineDocUrlOf } from '../../foundation/helpers/fileTypes';
import { normalizeThumbUrl } from '../../foundation/helpers/thumbUrl';
import { translate } from '../../foundation/i18n/i18n';
import type { ShareDirEntry, ShareDirGroup, ShareDirMember } from '../records';

/** Account numbers come as texts, too. */
const uinOf = (value: string | number | undefined): number => Number(value) || 0;

const mapMember = ({ uin, nick_name, https_logo, avatar }: Loose<ShareDirUser>): ShareDirMember => ({
  uin: uinOf(uin),
  nickname: nick_name ?? '',
  logo: normalizeThumbUrl(https_logo || avatar || ''),
});

function recentOpDescOf({ desc, op_nick_name }: NonNullable<Loose<ShareDirGroupEntry>['recent_op_info']>) {
  if (desc) return desc;
  return op_nick_name ? translate('{{op_nick_name}} 操作了共享组', { op_nick_name }) : '';
}

export const mapShareDirs = (entries: readonly Loose<ShareDirGroupEntry>[]): ShareDirGroup[] =>
  entries.map(({ dir_item: dir = {}, create_user: creator = {}, recent_op_info = {}, user_list = [] }) => ({
    dirKey: dir.dir_key ?? '',
    dirName: dir.dir_name ?? '',
    dirCtime: dir.dir_ctime ?? 0,
    dirMtime: dir.dir_mtime ?? 0,
    pdirKey: dir.pdir_key ?? '',
    // Who is taken for a member is asked about leaving, and as the owner would lose the group.
    ownerUin: uinOf(dir.ext_info?.owner_uin) || uinOf(creator.uin),
    ownerNickname: dir.owner_nick_name ?? creator.nick_name ?? '',
    createUserUin: uinOf(creator.uin),
    createUserNickname: creator.nick_name ?? '',
    createUserLogo: normalizeThumbUrl(creator.https_logo || creator.logo || ''),
    recentOpDesc: recentOpDescOf(recent_op_info),
    userCount: user_list.length,
    members: user_list.map(mapMember),
  }));

/** The service may leave out where an entry lies; a save of an opened document has to get there. */
export const mapShareDirEntries = (
  dirs: readonly Loose<ShareDirDirEntry>[],
  files: readonly Loose<ShareDirFileEntry>[],
  listedKey: string,
): ShareDirEntry[] => [
  ...dirs.map(dir => ({
    key: dir.dir_key ?? '',
    name: dir.dir_name ?? '',
    isDir: true,
    size: 0,
    ctime: dir.dir_ctime ?? 0,
    mtime: dir.dir_mtime ?? 0,
    parentKey: dir.pdir_key || listedKey,
    grandParentKey: dir.ppdir_key ?? '',
    sharerName: dir.ext_info?.owner_nickname ?? '',
  })),
  ...files.map(file => ({
    key: file.file_id ?? '',
    name: file.filename ?? '',
    isDir: false,
    size: file.file_size ?? unknownSize,
    ctime: file.file_ctime ?? 0,
    mtime: file.file_mtime ?? 0,
    parentKey: file.pdir_key || listedKey,
    grandParentKey: file.ppdir_key ?? '',
    thumbUrl: normalizeThumbUrl(file.thumb_url || file.ext_info?.https_url || file.ext_info?.thumb_url),
    valdrenDocsUrl: onlineDocUrlOf(file.ext_info),
    sharerName: file.ext_info?.upload_nickname ?? '',
  })),
];
