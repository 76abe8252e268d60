import { randomUUID } from 'node:crypto';
import path from 'node:path';
import { channels } from '../../bridge/channels';
import type { DownloadLink } from '../../common/downloadLink';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../common/transferTask';
import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import { DiskApi } from '../../renderer/drive/api/DiskApi';
import { DiskDownloadService } from '../../renderer/drive/services/DiskDownloadService';
import { type KeptTask, keptTasks, type Order } from './KeptTasks';
import type { RunningClient } from './RunningClient';

const { DiskFileUpload, DiskUserInfoGet } = harbelOrdiskClient;

const blockSize = 4 * 1024 * 1024;
/** A link is good for ten minutes. */
const linkLifeMs = 9 * 60_000;

type DownloadOrder = Extract<Order, { direction: 'download' }>;
type UploadOrder = Extract<Order, { direction: 'upload' }>;

/** Runs transfers as the main page does: the host moves the bytes, and the page asks the service. */
export class Transfers {
  private readonly links: DiskDownloadService;
  private readonly ends = new Map<string, (snapshot: TransferTaskSnapshot) => void>();

  private constructor(
    private readonly client: RunningClient,
    private readonly options: {
      /** How many at once. */
      limit: number;
      requireExistingCheckpoint: boolean;
      /** Whether an upload takes the place of another file of its name. */
      replace: boolean;
    },
    isSuperVip: boolean,
  ) {
    const diskApi = new DiskApi(client.service);
    this.links = new DiskDownloadService({
      diskApi,
      getVipState: () => ({ isVip: isSuperVip, isSuperVip }),
      awaitSaves: async () => {},
    });
  }

  static async over(client: RunningClient, options: Transfers['options']): Promise<Transfers> {
    const { harbel_vip_info } = await client.service.webapp({ ...DiskUserInfoGet, data: {} });
    const transfers = new Transfers(client, options, harbel_vip_info?.super_vip ?? false);
    await client.follow(snapshot => transfers.hear(snapshot));
    setInterval(() => transfers.lookForPauses(), 200).unref();
    return transfers;
  }

  /** Those of new orders begin, those of old ones go on. True when all were completed. */
  async run(tasks: Map<string, KeptTask>): Promise<boolean> {
    for (const [id, { order, snapshot }] of tasks) {
      keptTasks.write(id, { order, snapshot: snapshot && { ...snapshot, status: 'queued' } });
    }
    const links = await this.fetchLinks([...tasks.values()].map(task => task.order));
    const waiting = [...tasks];
    const results: TransferTaskSnapshot[] = [];
    const work = async () => {
      for (let next = waiting.shift(); next; next = waiting.shift()) {
        const [id, { order, snapshot }] = next;
        results.push(
          order.direction === 'upload'
            ? await this.upload(id, order)
            : await this.download(id, order, snapshot, links.get(order.fileId)),
        );
      }
    };
    await Promise.all(Array.from({ length: 2 * this.options.limit }, work));
    return results.every(result => result.status === 'completed');
  }

  private async download(
    taskId: string,
    order: DownloadOrder,
    before: TransferTaskSnapshot | undefined,
    link: DownloadLink | undefined,
  ): Promise<TransferTaskSnapshot> {
    if (!link) throw new Error(`There is no link to ${order.name}.`);
    const ended = this.end(taskId);
    if (!link.fileSize && !order.isDir) {
      const file = await this.client.ask(channels.fs.writeEmptyFile, path.join(order.folder, order.name));
      console.log(`${taskId} is empty: ${file}`);
      this.hear({ ...emptyDownload(taskId, order.name), localFilePath: file });
      return ended;
    }
    const answer = await this.client.ask(channels.download.queue, {
      input: {
        taskId,
        sourceFileId: order.fileId,
        savePath: order.folder,
        downloadInfo: { ...link, filename: link.fileName },
        resumeLocalFilePath: before?.downloadTargetAssigned ? before.localFilePath : undefined,
        downloadOverwriteIdentity: before?.downloadOverwriteIdentity,
        downloadCheckpointVersion: before?.downloadCheckpointVersion,
        requireExistingCheckpoint: this.options.requireExistingCheckpoint,
      },
      expiresAt: Date.now() + linkLifeMs,
      limit: this.options.limit,
    });
    if (!answer) {
      const links = await this.fetchLinks([order]);
      return this.download(taskId, order, before, links.get(order.fileId));
    }
    this.hear(answer);
    return ended;
  }

  private async upload(taskId: string, { file, dirKey }: UploadOrder): Promise<TransferTaskSnapshot> {
    const hashed = this.end(taskId);
    const { snapshot } = await this.client.ask(channels.upload.shaStart, {
      taskId,
      filePath: file,
      fileSize: 0,
      blockSize,
    });
    this.hear(snapshot);
    const hash = await hashed;
    if (hash.status !== 'completed') return hash;
    const { fileSha, fileShaList, fileSize } = hash.sha!;
    keptTasks.write(taskId, { ...keptTasks.read(taskId), snapshot: { ...hash, status: 'running' } });

    const fileName = path.basename(file);
    const grant = await this.client.service.webapp({
      ...DiskFileUpload,
      data: {
        pdir_key: dirKey,
        filename: fileName,
        file_sha: fileSha,
        file_md5: '',
        file_size: fileSize,
        file_exist_option: this.options.replace ? 1 : 2,
      },
    });
    if (grant.file_exist) {
      console.log(`${taskId} was there already`);
      keptTasks.write(taskId, { ...keptTasks.read(taskId), snapshot: hash });
      return hash;
    }
    const ended = this.end(taskId);
    const started = await this.client.ask(channels.upload.start, {
      taskId,
      filePath: file,
      fileName,
      fileSize,
      uploadInfo: {
        checkKey: grant.check_key ?? '',
        fileSha1: fileShaList,
        serverName: grant.server_name ?? '',
        serverIp: grant.inside_upload_ip ?? '',
        serverPort: grant.server_port ?? 80,
        channelCount: grant.channel_count,
        extChannelCount: 0,
        blockSize,
        uploadEx: grant.upload_ext_info ?? '',
      },
    });
    this.hear(started);
    return ended;
  }

  /** Resolves with the next snapshot that nothing follows. */
  private end(taskId: string): Promise<TransferTaskSnapshot> {
    return new Promise(resolve => this.ends.set(taskId, resolve));
  }

  private hear(snapshot: TransferTaskSnapshot): void {
    const end = this.ends.get(snapshot.id);
    if (!end) return;
    const isOver = isTerminalTransferStatus(snapshot.status);
    const kept = keptTasks.read(snapshot.id);
    // It was told before the pause and comes after it.
    if (!isOver && kept.snapshot?.status === 'paused') return;
    print(snapshot);
    keptTasks.write(snapshot.id, { ...kept, snapshot });
    if (!isOver) return;
    this.ends.delete(snapshot.id);
    end(snapshot);
  }

  /** Another call of the program has paused them; the host says nothing of it. */
  private lookForPauses(): void {
    for (const [id, end] of this.ends) {
      const { snapshot } = keptTasks.read(id);
      if (snapshot?.status !== 'paused') continue;
      this.ends.delete(id);
      end(snapshot);
    }
  }

  private async fetchLinks(orders: Order[]): Promise<Map<string, DownloadLink>> {
    const items = orders
      .filter(order => order.direction === 'download')
      .map(({ fileId, parentKey, name, isDir }) => ({ key: fileId, parentKey, name, isDir }));
    const { fileList } = await this.links.fetchDownloadInfo(items);
    const links = new Map(fileList.map(link => [link.fileId, link]));
    for (const folder of items.filter(item => item.isDir)) {
      const { downloadUrl, cookie } = await this.links.fetchPackDownloadInfo([folder]);
      const unknown = {
        fileSize: 0,
        fileSha1: '',
        downloadIp: '',
        speedLimit: 0,
        blockSize: 0,
        channelCount: 1,
      };
      const fileName = `${folder.name}.zip`;
      links.set(folder.key, {
        ...unknown,
        fileId: folder.key,
        fileName,
        downloadUrl,
        cookie,
        highPrority: 2,
      });
    }
    return links;
  }
}

const emptyDownload = (id: string, name: string): TransferTaskSnapshot => ({
  id,
  kind: 'normal',
  direction: 'download',
  name,
  totalBytes: 0,
  loadedBytes: 0,
  status: 'completed',
  errorMessage: null,
  createdAt: Date.now(),
});

export const newTaskId = () => `task-${Date.now()}-${randomUUID()}`;

function print({ id, name, status, loadedBytes, totalBytes, bytesPerSec, ...rest }: TransferTaskSnapshot) {
  const speed = bytesPerSec === undefined ? '' : `${(bytesPerSec / 1024 / 1024).toFixed(1)} MiB/s`;
  const failure = status === 'failed' ? `${rest.errorCode} ${rest.errorMessage}` : '';
  console.log([id, status, `${loadedBytes}/${totalBytes}`, speed, name, failure].filter(Boolean).join('  '));
}
