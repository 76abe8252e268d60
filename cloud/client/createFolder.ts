import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import type { CloudClient } from './CloudClient';

/** For tests that need a folder of their own in the cloud. Answers its key. */
export async function createFolder(client: CloudClient, pdir_key: string, dir_name: string): Promise<string> {
  const request = { pdir_key, dir_name, file_exist_option: 2, create_type: 1 };
  return (await client.call(harbelOrdiskClient.DiskDirCreate, request)).dir_key;
}
