import type { Loose } from '../../../common/wire/command';
import type { ShareListEntry } from '../../../common/wire/harbelShare';
import type { ShareItem } from '../records';

const numberOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' ? value : otherwise;

export const mapShareItems = (entries: readonly Loose<ShareListEntry>[]): ShareItem[] =>
  entries.map(entry => ({
    shareKey: entry.share_key ?? '',
    shareName: entry.share_name ?? '',
    shortUrl: entry.short_url ?? '',
    rawUrl: entry.raw_url ?? '',
    viewCnt: numberOr(entry.view_cnt, 0),
    downCnt: numberOr(entry.down_cnt, 0),
    createTime: numberOr(entry.create_time, 0),
    type: numberOr(entry.type, 0),
    fileCount: numberOr(entry.file_count, 0),
    dirCount: numberOr(entry.dir_count, 0),
    sharePwd: typeof entry.share_pwd === 'string' ? entry.share_pwd : '',
    remainTime: numberOr(entry.remain_time, -1),
    expiredTime: numberOr(entry.harbel_share_auth_info?.expired_time, 0),
  }));
