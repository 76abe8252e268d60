import { expect, test, vi } from 'vitest';
import type { DiskApi } from '../api/DiskApi';
import { type CloudPlayAnswer, mapCloudPlayInfo } from '../api/previews';
import { DiskPreviewService } from './DiskPreviewService';

const film = { key: 'f', parentKey: 'p', name: 'a.mp4', isDir: false, size: 9, modifyTime: 5 };
const origin = { download_url: 'http://o', cookie_name: 'name', cookie_value: 'a=b' };

test.each<{ when: string; result: CloudPlayAnswer['result']; found: object }>([
  {
    when: 'there is only the original',
    result: { origin_video_play_info: origin, hd_video_play_info: { https_cospath: 'https://old' } },
    found: { originalUrl: 'http://o', highdefinitionUrl: '', cookie: 'name=a=b' },
  },
  {
    when: 'it has been transcoded',
    result: {
      origin_video_play_info: { ...origin, https_download_url: 'https://o' },
      hd_video_exists: true,
      hd_video_play_info: { https_cospath: '', dl_proxy_https_cos_path: 'https://hd' },
    },
    found: { originalUrl: 'https://o', highdefinitionUrl: 'https://hd' },
  },
  {
    when: 'its https address is empty',
    result: { origin_video_play_info: { ...origin, https_download_url: '' } },
    found: { originalUrl: 'http://o' },
  },
  {
    when: 'nothing can be played',
    result: {},
    found: { originalUrl: '', highdefinitionUrl: '', cookie: '' },
  },
])('the player learns where a film lies when $when', async ({ result, found }) => {
  const diskApi = { getCloudPlayInfo: async () => mapCloudPlayInfo(result) } as unknown as DiskApi;
  const service = new DiskPreviewService({
    diskApi,
    ipc: { invoke: vi.fn() },
    siteAddress: '',
    getVipState: () => undefined,
    getUid: () => undefined,
  });
  expect(await service.getVideoPlayOptions(film, 7)).toMatchObject({ uin: 7, fileid: 'f', ...found });
});
