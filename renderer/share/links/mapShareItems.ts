import type { Loose } from '../../../common/wire/command';
import type { ShareListEntry } from '../../../common/wire/harbelShare';
import type { ShareItem } from '../records';

export const mapShareItems = (entries: readonly Loose<ShareListEntry>[]): ShareItem[] =>
  entries.map(({ harbel_share_auth_info: { expired_time: expiredTime = 0 } = {}, ...entry }) => ({
    shareKey: entry.share_key ?? '',
    shareName: entry.share_name ?? '',
    shortUrl: entry.short_url ?? '',
    rawUrl: entry.raw_url ?? '',
    viewCnt: entry.view_cnt ?? 0,
    downCnt: entry.down_cnt ?? 0,
    createTime: entry.create_time ?? 0,
    type: entry.type ?? 0,
    fileCount: entry.file_count ?? 0,
    dirCount: entry.dir_count ?? 0,
    sharePwd: entry.share_pwd ?? '',
    // Of a link that is over, the service may leave out that nothing remains.
    remainTime: entry.remain_time ?? (expiredTime && expiredTime * 1000 <= Date.now() ? 0 : -1),
    expiredTime,
  }));
