import type { harbelFileInboxClient } from '../../common/wire/harbelFileInboxClient';
import { text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { Rows } from './row';

export const inboxRows: Rows<typeof harbelFileInboxClient> = {
  HarbelInboxAdd({ uid }, { dir_item }, { store, config }) {
    const { key } = store.inboxes.open(uid, text(dir_item?.dir_key));
    return { inbox_key: key, raw_url: `${config.siteAddress}/c/${key}`, https_raw_url: '' };
  },

  HarbelInboxAccessPolicySet({ uid }, { inbox_key, expired_time, is_close_inbox }, { store }) {
    const inbox = store.inboxes.get(text(inbox_key));
    if (inbox?.uid !== uid) throw new Refusal(1020);
    if (expired_time !== undefined) {
      store.inboxes.setExpires(inbox, whole(expired_time, { from: 0, to: 1e11, or: 0 }) * 1000);
    }
    if (is_close_inbox === true) store.inboxes.end(inbox);
    return {};
  },
};
