import type { Cloud } from '../Cloud';
import { text } from '../fields';
import { Refusal } from '../refusal';
import { json, type Route } from '../route';
import { signedIn } from '../signedIn';
import { downloadLink } from './downloads';

/** A film may be paused for long, and each part is asked for under the address with which it began. */
const playable = 12 * 60 * 60 * 1000;

/** Where a player finds a film. It is never transcoded, so only the original can be played. */
export const cloudPlayRoute = (cloud: Cloud, host: string): Route => ({
  host,
  method: 'POST',
  path: '/api/v3/transcode/cloud_play_apply',
  async run(request) {
    try {
      const account = signedIn(request, cloud);
      if (!account) throw new Refusal(190011);
      const { file_id } = ((await request.json()) ?? {}) as { file_id?: string };
      const key = text(file_id);
      const link = downloadLink(account.uid, key, cloud, { goodFor: playable });
      const { download_url, cookie_name, cookie_value } = link;
      const origin_video_play_info = { download_url, cookie_name, cookie_value };
      const result = { hd_video_exists: false, hd_video_play_info: {}, origin_video_play_info };
      return json({ retcode: 0, msg: '', result });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return json({ retcode: error.code, msg: error.message });
    }
  },
});
