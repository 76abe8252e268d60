import type { UploadInfo } from '../../common/transferInputs';
import type { TransferEngineEvent } from '../transfer/TransferEngineEvent';
import type { UploadRegistration, UploadService } from '../transfer/upload/UploadService';
import type { UploadOrder } from '../transfer/upload/uploadOrders';
import type { FileSha } from './cloud';

const blockSize = 4 * 1024 * 1024;

export class UploadFailure extends Error {
  constructor(
    readonly ret: number,
    message: string,
  ) {
    super(`${message || '上传失败'}（${ret}）`);
  }
}

interface Work {
  create(uploads: UploadService, order: UploadOrder): UploadRegistration;
  start(uploads: UploadService, fileId: string): void;
  stop(uploads: UploadService, fileId: string): void;
}

type Done = Extract<TransferEngineEvent, { type: 'done' }>['data'];
type Progress = Extract<TransferEngineEvent, { type: 'process' }>['data'];

export type UploadEngineAdapter = ReturnType<typeof uploadEngineAdapter>;

/** The host's uploads as the tests use them, beside those of the user. What is aborted ends at once. */
export function uploadEngineAdapter(engines: { getUploadService(): UploadService }) {
  const current = () => {
    try {
      return engines.getUploadService();
    } catch {
      return undefined;
    }
  };

  function run(
    work: Work,
    {
      filePath,
      signal,
      onProgress,
    }: { filePath: string; signal: AbortSignal; onProgress?(data: Progress): void },
  ): Promise<Done> {
    signal.throwIfAborted();
    const uploads = engines.getUploadService();
    return new Promise<Done>((resolve, reject) => {
      const { fileId, ready } = work.create(uploads, {
        taskId: 'netdiag',
        filePath,
        assertOwner() {
          if (current() !== uploads) throw new Error('上传组件已关闭');
        },
        callback(event) {
          if (event.type === 'process') return onProgress?.(event.data);
          signal.removeEventListener('abort', stop);
          if (event.type === 'done') resolve(event.data);
          else reject(new UploadFailure(event.error.ret, event.error.msg));
        },
      });
      const stop = () => {
        work.stop(uploads, fileId);
        reject(signal.reason);
      };
      signal.addEventListener('abort', stop, { once: true });
      ready.then(() => work.start(uploads, fileId)).catch(reject);
    });
  }

  return {
    /** Why nothing can be uploaded now. */
    get unavailableReason(): string | undefined {
      const uploads = current();
      if (!uploads) return '上传组件未初始化';
      return uploads.hasContext ? undefined : '上传组件未就绪（未注入登录态）';
    },
    get poolSize(): number {
      return current()?.poolSize ?? 0;
    },
    /** Of the user. */
    get activeTasks(): number {
      return current()?.liveTaskCount ?? 0;
    },

    async calcSha(filePath: string, signal: AbortSignal): Promise<FileSha> {
      const { file_sha_list: shaList = [], ...done } = await run(
        {
          create: (uploads, order) => uploads.createEncrypt(order),
          start: (uploads, fileId) => uploads.startEncrypt(fileId, blockSize),
          stop: (uploads, fileId) => uploads.stopEncrypt(fileId),
        },
        { filePath, signal },
      );
      return { shaList, fileSha: done.file_sha ?? shaList.at(-1) ?? '', fileSize: done.file_size ?? 0 };
    },

    /** Past the user's own speed limit. */
    async upload(
      {
        filePath,
        fileSize,
        info,
      }: { filePath: string; fileSize: number; info: UploadInfo & { channelCount: number } },
      signal: AbortSignal,
      onProgress?: (bytes: number, flowState: number) => void,
    ): Promise<void> {
      await run(
        {
          create: (uploads, order) =>
            uploads.createUpload({ ...order, fileSize, uploadInfo: info, bypassSpeedLimit: true }),
          start: (uploads, fileId) => uploads.startUpload(fileId),
          stop: (uploads, fileId) => uploads.stopUpload(fileId),
        },
        {
          filePath,
          signal,
          onProgress: ({ processed = 0, flow_state = 0 }) => onProgress?.(processed, flow_state),
        },
      );
    },
  };
}
