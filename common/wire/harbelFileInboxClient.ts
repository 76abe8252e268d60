import { change, commandsOf, deed, type Empty } from './command';

/** Links through which others send files into a folder. */
export const harbelFileInboxClient = commandsOf('harbelFileInboxClient', {
  HarbelInboxAdd: deed<InboxAddRequest, InboxAddAnswer>(254301),
  HarbelInboxAccessPolicySet: change<InboxPolicyRequest, Empty>(254320),
});

export interface InboxAddRequest {
  dir_item: { ppdir_key: string; pdir_key: string; dir_key: string };
}

export interface InboxAddAnswer {
  inbox_key: string;
  raw_url: string;
  https_raw_url: string;
}

export interface InboxPolicyRequest {
  inbox_key: string;
  /** In seconds since the epoch. */
  expired_time?: number;
  is_close_inbox?: boolean;
}
