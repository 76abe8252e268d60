import { harbelShare } from '../../../common/wire/harbelShare';
import type { RequestService } from '../../foundation/request/RequestService';
import type { ShareCreateInput, ShareItem, ShareResult } from '../records';
import { mapShareItems } from './mapShareItems';

interface ShareListPage {
  items: ShareItem[];
  hasMore: boolean;
}

/** The account's own share links. */
export class ShareApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async listShares(offset: number, size: number): Promise<ShareListPage> {
    const { item_list = [], done } = await this.request.webapp({
      ...harbelShare.HarbelShareList,
      data: { offset, size, order: 0 },
    });
    const isFurther = typeof done === 'number' ? done !== 1 : item_list.length >= size;
    // Behind nothing, the next page would be the same one.
    const hasMore = isFurther && item_list.length > 0;
    return { items: mapShareItems(item_list), hasMore };
  }

  /** Answers the keys of the links that are gone. */
  async deleteShares(shareKeys: readonly string[]): Promise<string[]> {
    const { ret_item_list = [] } = await this.request.webapp({
      ...harbelShare.HarbelShareDelete,
      data: { share_key_list: [...shareKeys] },
    });
    return ret_item_list.flatMap(({ share_key, ret }) => (share_key && !ret ? [share_key] : []));
  }

  async createSharePwd(shareKey: string, sharePwd: string): Promise<void> {
    const data = { share_key: shareKey, share_pwd: sharePwd };
    await this.request.webapp({ ...harbelShare.HarbelSharePwdCreate, data });
  }

  async modifySharePwd(shareKey: string, sharePwd: string): Promise<void> {
    const data = { share_key: shareKey, share_new_pwd: sharePwd };
    await this.request.webapp({ ...harbelShare.HarbelSharePwdModify, data });
  }

  async deleteSharePwd(shareKey: string): Promise<void> {
    await this.request.webapp({ ...harbelShare.HarbelSharePwdDelete, data: { share_key: shareKey } });
  }

  /** The link has no code yet. */
  async createShare(input: Omit<ShareCreateInput, 'sharePwd'>): Promise<ShareResult> {
    const { fileList, dirList = [], noteList = [], shareType = 0, shareName, expiredTime } = input;
    const made = await this.request.webapp({
      ...harbelShare.HarbelShareAddV2,
      data: {
        file_list: fileList.map(({ pdirKey, fileId }) => ({ pdir_key: pdirKey, file_id: fileId })),
        dir_list: dirList,
        note_list: noteList,
        share_type: shareType,
        share_name: shareName,
        ...(expiredTime !== undefined && { harbel_share_auth_info: { expired_time: expiredTime } }),
      },
    });
    return {
      shareKey: made.share_key ?? '',
      shortUrl: made.short_url ?? '',
      rawUrl: made.raw_url ?? '',
      shareName: made.share_name ?? '',
      sharePwd: made.share_pwd ?? '',
      thumbUrl: made.thumb_url ?? '',
      icon: made.icon ?? '',
    };
  }
}
