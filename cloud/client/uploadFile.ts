import { createHash, hash } from 'node:crypto';
import {
  type FileUploadAnswer,
  type FileUploadRequest,
  harbelOrdiskClient,
} from '../../common/wire/harbelOrdiskClient';
import {
  type UploadAnswer,
  type UploadCommitted,
  type UploadOpened,
  uploadHeaders,
  uploadPaths,
} from '../../common/wire/uploadServer';
import type { CloudClient } from './CloudClient';

/** The upload server, as the holder of a grant sees it. */
export class UploadClient {
  private readonly host: string;

  constructor(
    private readonly client: CloudClient,
    private readonly key: string,
  ) {
    this.host = `http://up.harbel.localhost:${client.port}`;
  }

  open(
    content: Uint8Array,
    slice: number,
    size = content.length,
  ): Promise<UploadAnswer & Partial<UploadOpened>> {
    const sha = createHash('sha1');
    const shas = Array.from({ length: Math.ceil(content.length / slice) }, (_, at) =>
      sha
        .update(content.subarray(at * slice, (at + 1) * slice))
        .copy()
        .digest('hex'),
    );
    return this.ask('POST', uploadPaths.open, { size, slice, shas, ex: '' });
  }

  send(block: number, channel: string, bytes: Uint8Array): Promise<UploadAnswer> {
    return this.ask('PUT', `${uploadPaths.slice}${block}`, bytes, { [uploadHeaders.channel]: channel });
  }

  sendWhole(bytes: Uint8Array): Promise<UploadAnswer> {
    return this.ask('PUT', uploadPaths.whole, bytes);
  }

  commit(): Promise<UploadAnswer & Partial<UploadCommitted>> {
    return this.ask('POST', uploadPaths.commit);
  }

  private async ask(method: string, path: string, body?: unknown, more: Record<string, string> = {}) {
    const headers = { [uploadHeaders.key]: this.key, ...more };
    return JSON.parse((await this.client.ask(this.host + path, { method, body, headers })).body);
  }
}

/** For tests and scripts that need a file of their own in the cloud. */
export async function uploadFile(
  client: CloudClient,
  { folder, name, content, replaces }: { folder: string; name: string; content: Uint8Array; replaces?: true },
  ask = (file: FileUploadRequest): Promise<FileUploadAnswer> =>
    client.call(harbelOrdiskClient.DiskFileUpload, file),
) {
  const asked = await ask({
    pdir_key: folder,
    filename: name,
    file_sha: hash('sha1', content),
    file_md5: '',
    file_size: content.length,
    file_exist_option: replaces ? 1 : 2,
  });
  if (!asked.check_key) return asked;
  const server = new UploadClient(client, asked.check_key);
  const slice = 4 * 1024 * 1024;
  const { channels } = await server.open(content, slice);
  for (let at = 0; at < content.length; at += slice) {
    await server.send(at / slice, channels![0]!, content.subarray(at, at + slice));
  }
  const { ret, msg } = await server.commit();
  if (ret) throw new Error(`${ret} ${msg}`);
  return asked;
}
