import type { FileUploadAnswer } from '../../common/wire/harbelOrdiskClient';
import {
  type UploadAnswer,
  type UploadCommitted,
  type UploadOpened,
  type UploadOpening,
  uploadHeaders,
  uploadPaths,
} from '../../common/wire/uploadServer';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { isCount } from '../isCount';
import { Refusal } from '../refusal';
import { json, type Route } from '../route';
import type { Account } from '../store/AccountTable';
import type { UploadedFile } from '../store/GrantTable';
import { rangesOf } from './rangesOf';

const hostOf = ({ config }: Cloud) => `up.${config.webDomain}`;

/** Whoever announces a file hears that it is there, or how to send it. */
export async function answerUpload(
  { uid, info }: Account,
  asked: UploadedFile,
  cloud: Cloud,
  source: string,
): Promise<FileUploadAnswer> {
  const file = await cloud.store.uploads.ask(uid, asked, source);
  const isGranted = 'check_key' in file;
  const pace = cloud.control.uploadPaces.get(uid);
  const { total_flow_size, used_flow_size } = info.high_speed_flow_info;
  return {
    file_exist: !isGranted,
    file_id: file.key,
    filename: file.name,
    file_ctime: file.created,
    file_mtime: file.modified,
    file_version: file.version,
    ...(isGranted && {
      check_key: file.check_key,
      server_name: hostOf(cloud),
      server_port: Number(new URL(cloud.config.siteAddress).port),
      inside_upload_ip: '127.0.0.1',
      // What lies in the buffers of several connections would look like speed.
      ...(pace && { channel_count: 1, upload_speed: pace.kilobytesPerSecond }),
      remain_flow_size: Math.max(0, total_flow_size - used_flow_size),
    }),
  };
}

/** The upload server. It knows nobody: whoever has the key of a grant may use it. */
export function uploadRoutes(cloud: Cloud): Route[] {
  const host = hostOf(cloud);
  const { uploads, grants } = cloud.store;
  const paced = (key: string, { body }: CloudRequest) =>
    cloud.control.uploadPaces.get(grants.find(key)?.uid ?? 0)?.hold(body) ?? body;
  return [
    {
      host,
      method: 'POST',
      path: uploadPaths.open,
      run: answering(async (key, request) => {
        const { size, slice, shas } = readOpening(await request.json());
        const { channels, blocks } = uploads.open(key, { size, slice, sha: shas.at(-1)! });
        return { channels, have: rangesOf(blocks) } satisfies Omit<UploadOpened, keyof UploadAnswer>;
      }),
    },
    {
      host,
      method: 'PUT',
      path: `${uploadPaths.slice}*`,
      run: answering(async (key, request) => {
        const block = Number(request.after(uploadPaths.slice));
        if (!isCount(block)) throw new Refusal(199004);
        await uploads.add(key, String(request.headers[uploadHeaders.channel]), block, paced(key, request));
        return {};
      }),
    },
    {
      host,
      method: 'PUT',
      path: uploadPaths.whole,
      run: answering(async (key, request) => {
        await uploads.addWhole(key, paced(key, request));
        return {};
      }),
    },
    {
      host,
      method: 'POST',
      path: uploadPaths.commit,
      run: answering(async key => {
        const file_id = await uploads.commit(key);
        cloud.pictureReader.wake();
        return { file_id } satisfies Omit<UploadCommitted, keyof UploadAnswer>;
      }),
    },
  ];
}

function answering(work: (key: string, request: CloudRequest) => Promise<object>): Route['run'] {
  return async request => {
    try {
      const answer = await work(String(request.headers[uploadHeaders.key]), request);
      return { ...json({ ret: 0, msg: '', ...answer }), code: 0 };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { ...json({ ret: error.code, msg: error.message }), code: error.code };
    }
  };
}

function readOpening(body: unknown): Pick<UploadOpening, 'size' | 'slice' | 'shas'> {
  const { size, slice, shas } = (body ?? {}) as Partial<UploadOpening>;
  if (!isCount(size) || !isCount(slice) || !slice || !Array.isArray(shas)) throw new Refusal(199004);
  return { size, slice, shas };
}
