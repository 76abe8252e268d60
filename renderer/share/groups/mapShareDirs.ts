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

const isText = (value: unknown): value is string => typeof value === 'string';
const isNumber = (value: unknown): value is number => typeof value === 'number';
const textOf = (...values: unknown[]): string => values.find(isText) ?? '';
const numberOf = (value: unknown): number => (isNumber(value) ? value : 0);
/** Account numbers that are texts. */
const uinOf = (value: unknown): number => (isText(value) && Number(value)) || 0;

const mapMember = ({ uin, nick_name, https_logo, avatar }: Loose<ShareDirUser>): ShareDirMember => ({
  uin: uinOf(uin),
  nickname: textOf(nick_name),
  logo: normalizeThumbUrl(textOf(https_logo, avatar)),
});

function recentOpDescOf({ desc, op_nick_name }: NonNullable<Loose<ShareDirGroupEntry>['recent_op_info']>) {
  if (isText(desc)) return desc;
  return isText(op_nick_name) ? translate('{{op_nick_name}} 操作了共享组', { op_nick_name }) : '';
}

/** Fields of another type than the usual one count as missing. */
export const mapShareDirs = (entries: readonly Loose<ShareDirGroupEntry>[]): ShareDirGroup[] =>
  entries.map(({ dir_item: dir = {}, create_user: creator = {}, recent_op_info = {}, user_list = [] }) => ({
    dirKey: textOf(dir.dir_key),
    dirName: textOf(dir.dir_name),
    dirCtime: numberOf(dir.dir_ctime),
    dirMtime: numberOf(dir.dir_mtime),
    pdirKey: textOf(dir.pdir_key),
    ownerUin: [dir.ext_info?.owner_uin, creator.uin].find(isNumber) ?? uinOf(creator.uin),
    ownerNickname: textOf(dir.owner_nick_name, creator.nick_name),
    createUserUin: uinOf(creator.uin),
    createUserNickname: textOf(creator.nick_name),
    createUserLogo: normalizeThumbUrl(textOf(creator.https_logo, creator.logo)),
    recentOpDesc: recentOpDescOf(recent_op_info),
    userCount: user_list.length,
    members: user_list.map(mapMember),
  }));

export const mapShareDirEntries = (
  dirs: readonly Loose<ShareDirDirEntry>[],
  files: readonly Loose<ShareDirFileEntry>[],
): ShareDirEntry[] => [
  ...dirs.map(dir => ({
    key: textOf(dir.dir_key),
    name: textOf(dir.dir_name),
    isDir: true,
    size: 0,
    ctime: numberOf(dir.dir_ctime),
    mtime: numberOf(dir.dir_mtime),
    parentKey: textOf(dir.pdir_key),
    grandParentKey: textOf(dir.ppdir_key),
    sharerName: textOf(dir.ext_info?.owner_nickname),
  })),
  ...files.map(file => ({
    key: textOf(file.file_id),
    name: textOf(file.filename),
    isDir: false,
    size: numberOf(file.file_size),
    ctime: numberOf(file.file_ctime),
    mtime: numberOf(file.file_mtime),
    parentKey: textOf(file.pdir_key),
    grandParentKey: textOf(file.ppdir_key),
    thumbUrl: normalizeThumbUrl(
      [file.thumb_url, file.ext_info?.https_url, file.ext_info?.thumb_url].find(isText),
    ),
    valdrenDocsUrl: onlineDocUrlOf(file.ext_info),
    sharerName: textOf(file.ext_info?.upload_nickname),
  })),
];
