import type { VdBridge } from '../../../bridge/page/vdBridge';
import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink } from '../../../common/downloadLink';
import type { PlayVideoParams } from '../../../common/playVideo';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { messageOf } from '../../foundation/errors';
import { extOfName } from '../../foundation/helpers/fileTypes';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { withReason } from '../../foundation/network/failureText';
import type { ArchiveSource } from '../api/archives';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import type { DocPreviewInfo } from '../api/previews';
import { type ArchiveDownloadSource, ArchiveLinks } from './ArchiveLinks';
import { archiveFailure, wrapCompressError } from './archiveErrors';
import { archiveSizeLimitByTier } from './archiveLimits';
import { type ArchiveEntry, buildCompressFileTree } from './archiveTree';
import { readText, type TextPreviewContent } from './readText';
import { retryOnServerBusy } from './retryOnServerBusy';
import { type VipState, withChannels } from './withChannels';

const log = createLogger('DiskPreviewService');

/** What a local application's copy of a file is downloaded with. */
export type NativeOpenDownloadInfo = Omit<DownloadLink, 'fileId' | 'fileName' | 'highPrority'>;

export interface DecompressInput {
  archive: DiskItem;
  /** The folder that it is unpacked into, and the one that holds that. */
  dstPdirKey: string;
  dstPPdirKey: string;
  /** Paths of files in the archive; none for all. */
  selectedPaths: readonly string[];
  password?: string;
  downloadSource?: ArchiveDownloadSource;
}

export type DecompressStatus = 'pending' | 'processing' | 'done' | 'failed';

export interface DecompressProgressInfo {
  status: DecompressStatus;
  /** In percent. */
  progress: number;
  totalFileNum?: number;
  succFileNum?: number;
}

const decompressStates: Partial<Record<number, DecompressStatus>> = {
  1: 'processing',
  2: 'done',
  3: 'failed',
};

const compressTypes: Partial<Record<string, number>> = { zip: 1, rar: 2, '7z': 3 };

export const diskPreviewServiceToken = createServiceToken<DiskPreviewService>('DiskPreviewService');

interface DiskPreviewNeeds {
  diskApi: DiskApi;
  ipc: Pick<VdBridge['ipc'], 'invoke'>;
  /** Of the product's web site. */
  siteAddress: string;
  getVipState(): VipState | undefined;
  getUid(): string | undefined;
}

/** Asks the service for what each way of looking into a file needs. */
export class DiskPreviewService {
  /** By the keys of their files. */
  private readonly askedPreviews = new Map<string, Promise<DocPreviewInfo>>();

  readonly archiveLinks: ArchiveLinks;

  constructor(private readonly needs: DiskPreviewNeeds) {
    this.archiveLinks = new ArchiveLinks(needs.diskApi);
  }

  /** The address of a document's page or of a text, and the cookie that a page wants. */
  fetchDocPreviewInfo(item: DiskItem): Promise<DocPreviewInfo> {
    const asked = this.askedPreviews.get(item.key);
    if (asked) return asked;
    const asking = this.askDocPreview(item).finally(() => this.askedPreviews.delete(item.key));
    this.askedPreviews.set(item.key, asking);
    return asking;
  }

  private async askDocPreview({ key, parentKey, name, ...item }: DiskItem): Promise<DocPreviewInfo> {
    const fileType = item.fileType?.toLowerCase() === 'txt' ? 1 : 3;
    const file = { fileId: key, pdirKey: parentKey, fileName: name, fileType, resultType: 1 };
    try {
      return await this.needs.diskApi.getDocPreview(file);
    } catch (cause) {
      log.error('[DiskPreviewService] fetchDocPreviewInfo failed', cause);
      const message = withReason(translate('获取文档预览信息失败'), cause);
      throw new DiskError({ code: 'disk/preview_doc_failed', message, cause });
    }
  }

  async fetchTextContent(item: DiskItem): Promise<TextPreviewContent> {
    try {
      const { previewUrl } = await this.fetchDocPreviewInfo(item);
      return await readText(previewUrl, this.needs.ipc);
    } catch (cause) {
      log.error('[DiskPreviewService] fetchTextContent failed', cause);
      // Its address is a step that people know nothing of.
      const reason = cause instanceof DiskError ? cause.cause : cause;
      const message = withReason(translate('获取文本文件内容失败'), reason);
      throw new DiskError({ code: 'disk/text_preview_failed', message, cause });
    }
  }

  /** The page that shows an office file in a browser. */
  getOfficePreviewUrl({ key, parentKey }: DiskItem): string {
    return `${this.needs.siteAddress}/trans?${new URLSearchParams({ fileId: key, pdirKey: parentKey })}`;
  }

  /** Where a browser opens an online document. */
  async getValdrenDocUrl({ key, parentKey }: DiskItem): Promise<string> {
    const query = new URLSearchParams({ type: 'valdrenDoc', fileId: key, pdirKey: parentKey });
    const fallback = `${this.needs.siteAddress}/trans?${query}`;
    try {
      const file = { pdirKey: parentKey, fileId: key };
      const { httpsOpenUrl, httpsDocUrl } = await this.needs.diskApi.openValdrenDoc(file);
      return httpsOpenUrl || httpsDocUrl || fallback;
    } catch (error) {
      log.error('[DiskPreviewService] getValdrenDocUrl failed', error);
      return fallback;
    }
  }

  async fetchDownloadInfoForNativeOpen({ key, parentKey, name }: DiskItem): Promise<NativeOpenDownloadInfo> {
    const code = 'disk/download_info_failed';
    let link: DownloadLink | undefined;
    try {
      const files = [{ fileId: key, parentKey, fileName: name }];
      [link] = (await this.needs.diskApi.getDownloadInfo({ files })).fileList;
    } catch (cause) {
      log.error('[DiskPreviewService] fetchDownloadInfoForNativeOpen failed', cause);
      throw new DiskError({ code, message: withReason(translate('获取预下载信息失败'), cause), cause });
    }
    if (!link) throw new DiskError({ code, message: translate('获取预下载信息失败：响应文件列表为空') });
    // The service answers for each file by itself.
    if (!link.downloadUrl) throw new DiskError({ code, message: translate('获取预下载信息失败') });
    const { fileId, fileName, highPrority, ...info } = withChannels(link, this.needs.getVipState());
    return info;
  }

  /** Where the player finds a film. `uin` is its owner. */
  async getVideoPlayOptions(item: DiskItem, uin: number): Promise<PlayVideoParams> {
    const { key, parentKey, name, modifyTime, size } = item;
    const file = { pdirKey: parentKey, fileId: key, fileOwner: uin };
    const info = await this.needs.diskApi.getCloudPlayInfo(file).catch(cause => {
      log.error('[DiskPreviewService] getVideoPlayOptions failed', cause);
      const message = withReason(translate('获取视频云播信息失败'), cause);
      throw new DiskError({ code: 'disk/video_play_failed', message, cause });
    });
    const { originVideoPlayInfo: origin, hdVideoExists, hdVideoPlayInfo: hd } = info;
    return {
      uin,
      highdefinitionUrl: (hdVideoExists && (hd?.httpsCospath || hd?.dlProxyHttpsCosPath)) || '',
      originalUrl: origin?.httpsDownloadUrl || origin?.downloadUrl || '',
      fileid: key,
      folderkey: parentKey,
      filename: name,
      createtime: modifyTime,
      modifytime: modifyTime,
      filesize: size,
      cookie: origin ? `${origin.cookieName ?? ''}=${origin.cookieValue ?? ''}` : '',
    };
  }

  /** What an archive holds. */
  async fetchCompressFileList(
    archive: DiskItem,
    { downloadSource }: Pick<DecompressInput, 'downloadSource'> = {},
  ): Promise<ArchiveEntry[]> {
    const { key: fileId, parentKey: pdirKey } = archive;
    const fileOwner = this.needs.getUid();
    try {
      const list = await this.withSource(archive, downloadSource, source =>
        retryOnServerBusy(() =>
          this.needs.diskApi.getCompressFileList({ ...source, pdirKey, fileId, fileOwner }),
        ),
      );
      return buildCompressFileTree(list);
    } catch (cause) {
      log.error('[DiskPreviewService] fetchCompressFileList failed', cause);
      if (cause instanceof DiskError) throw cause;
      throw archiveFailure('disk/compress_list_failed', translate('获取压缩包文件列表失败'), cause);
    }
  }

  /** Starts to unpack an archive into the drive. Answers the id of the task. */
  async decompress(input: DecompressInput): Promise<string> {
    const { archive, dstPdirKey, dstPPdirKey, selectedPaths, password, downloadSource } = input;
    try {
      const { taskId } = await this.withSource(archive, downloadSource, source =>
        this.needs.diskApi.decompressFile({
          ...source,
          srcFileId: archive.key,
          srcPdirKey: archive.parentKey,
          dstPdirKey,
          dstPPdirKey,
          uploadAll: selectedPaths.length === 0,
          list: [...selectedPaths],
          password,
        }),
      );
      return taskId;
    } catch (cause) {
      log.error('[DiskPreviewService] decompress failed', cause);
      if (cause instanceof DiskError) throw cause;
      throw wrapCompressError(cause, 'disk/compress_decompress_failed', translate('云解压失败'));
    }
  }

  async cancelDecompress(taskId: string): Promise<void> {
    await this.needs.diskApi.cancelDecompress({ taskId }).catch(cause => {
      throw wrapCompressError(cause, 'disk/compress_cancel_failed', translate('取消解压失败'));
    });
  }

  async queryProgress(taskId: string): Promise<DecompressProgressInfo> {
    try {
      const answer = await this.needs.diskApi.queryDecompressProgress({ taskId });
      const { decompressStatus, decompressProgress: progress, totalFileNum, succFileNum } = answer;
      return { status: decompressStates[decompressStatus] ?? 'pending', progress, totalFileNum, succFileNum };
    } catch (cause) {
      // The service may not have noted it down yet.
      if (/no (upload )?task/.test(messageOf(cause))) return { status: 'processing', progress: 0 };
      throw wrapCompressError(cause, 'disk/compress_progress_failed', translate('查询解压进度失败'));
    }
  }

  /** In bytes; larger archives are neither shown nor unpacked. */
  getMaxDecompressSize(vipType: number): number {
    const { NONE, NORMAL, SUPER } = archiveSizeLimitByTier;
    return [NONE, NORMAL, SUPER][vipType] ?? NONE;
  }

  private withSource<Result>(
    archive: DiskItem,
    given: ArchiveDownloadSource | undefined,
    work: (source: ArchiveSource) => Promise<Result>,
  ): Promise<Result> {
    const harbelUid = this.needs.getUid() ?? '';
    const compressType = compressTypes[extOfName(archive.name) ?? ''] ?? 1;
    const use = ({ url, sha, cookie }: ArchiveDownloadSource) => {
      const [, cookieName = '', cookieValue = ''] = /^([^=]+)=(.*)$/s.exec(cookie) ?? [];
      return work({ url, sha: sha || archive.sha || '', cookieName, cookieValue, compressType, harbelUid });
    };
    return given ? use(given) : this.archiveLinks.use(archive, use);
  }
}
