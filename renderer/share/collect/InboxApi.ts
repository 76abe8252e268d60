import { harbelFileInboxClient } from '../../../common/wire/harbelFileInboxClient';
import type { RequestService } from '../../foundation/request/RequestService';

/** The folder that is to collect files. */
export interface InboxFolder {
  ppDirKey: string;
  pDirKey: string;
  dirKey: string;
}

/** The link by which others send files into a folder. */
export interface InboxLink {
  inboxKey: string;
  rawUrl: string;
  httpsRawUrl: string;
}

interface InboxPolicy {
  inboxKey: string;
  /** In seconds. */
  expiredTime?: number;
  isCloseInbox?: boolean;
}

export class InboxApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async createInbox({ ppDirKey, pDirKey, dirKey }: InboxFolder): Promise<InboxLink> {
    const { inbox_key, raw_url, https_raw_url } = await this.request.webapp({
      ...harbelFileInboxClient.HarbelInboxAdd,
      data: { dir_item: { ppdir_key: ppDirKey, pdir_key: pDirKey, dir_key: dirKey } },
    });
    return { inboxKey: inbox_key ?? '', rawUrl: raw_url ?? '', httpsRawUrl: https_raw_url ?? '' };
  }

  async setAccessPolicy({ inboxKey, expiredTime, isCloseInbox }: InboxPolicy): Promise<void> {
    await this.request.webapp({
      ...harbelFileInboxClient.HarbelInboxAccessPolicySet,
      data: {
        inbox_key: inboxKey,
        ...(expiredTime !== undefined && { expired_time: expiredTime }),
        ...(isCloseInbox !== undefined && { is_close_inbox: isCloseInbox }),
      },
    });
  }
}
