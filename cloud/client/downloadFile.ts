import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import type { CloudClient } from './CloudClient';

/** What the cloud holds under a file's id, for tests and scripts. */
export async function downloadFile(client: CloudClient, folder: string, fileId: string): Promise<Buffer> {
  const { file_list } = await client.call(harbelOrdiskClient.DiskFileBatchDownload, {
    file_list: [{ file_id: fileId, pdir_key: folder }],
    download_type: 0,
  });
  const { download_url = '', cookie_name, cookie_value } = file_list[0]!;
  const reply = await client.ask(download_url, { headers: { cookie: `${cookie_name}=${cookie_value}` } });
  if (reply.status !== 200) throw new Error(`${reply.status} ${reply.body}`);
  return reply.bytes;
}
