import type { DiskItem } from '../../../common/diskItem';
import { translate } from '../../foundation/i18n/i18n';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';

/** Where the service finds the bytes of an archive. */
export interface ArchiveDownloadSource {
  url: string;
  sha: string;
  /** "name=value" */
  cookie: string;
}

/** In milliseconds. The addresses die after ten minutes. */
const goodFor = 8 * 60 * 1000;

/** An address that has died, or a file that is gone. */
const invalidFile = 1020;

/** Tells apart what a file held before and after it was uploaded anew, which leaves its key as it is. */
export const versionOf = ({ key, size, modifyTime }: DiskItem) => `${key} ${size} ${modifyTime}`;

/** The download addresses of archives, which are asked for again when they are old. */
export class ArchiveLinks {
  private readonly known = new Map<string, { source: ArchiveDownloadSource; until: number }>();

  constructor(private readonly diskApi: Pick<DiskApi, 'getDownloadInfo'>) {}

  async use<Result>(
    archive: DiskItem,
    work: (source: ArchiveDownloadSource) => Promise<Result>,
  ): Promise<Result> {
    const { source, until } = this.known.get(versionOf(archive)) ?? { until: 0 };
    if (!source || until < Date.now()) return work(await this.ask(archive));
    return work(source).catch(async error => {
      if (error.ret !== invalidFile) throw error;
      return work(await this.ask(archive));
    });
  }

  /** The file may hold something else by now. */
  forget(archive: DiskItem): void {
    this.known.delete(versionOf(archive));
  }

  private async ask(archive: DiskItem): Promise<ArchiveDownloadSource> {
    const { key: fileId, parentKey, name: fileName } = archive;
    const files = [{ fileId, parentKey, fileName }];
    const [link] = (await this.diskApi.getDownloadInfo({ files })).fileList;
    if (!link?.downloadUrl) {
      const message = translate('获取压缩包下载信息失败：响应文件列表为空');
      throw new DiskError({ code: 'disk/compress_list_failed', message });
    }
    const source = { url: link.downloadUrl, sha: link.fileSha1 ?? '', cookie: link.cookie ?? '' };
    this.known.set(versionOf(archive), { source, until: Date.now() + goodFor });
    return source;
  }
}
