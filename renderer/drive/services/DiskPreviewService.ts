import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink } from '../../../common/downloadLink';
import type { PlayVideoParams } from '../../../common/playVideo';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { withReason } from '../../foundation/network/failureText';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import type { DocPreviewInfo } from '../api/previews';
import { readText, type TextPreviewContent } from './readText';
import { type VipState, withChannels } from './withChannels';

const log = createLogger('DiskPreviewService');

/** What a local application's copy of a file is downloaded with. */
export type NativeOpenDownloadInfo = Pick<
  DownloadLink,
  | 'downloadUrl'
  | 'downloadIp'
  | 'fileSha1'
  | 'channelCount'
  | 'blockSize'
  | 'cookie'
  | 'speedLimit'
  | 'fileSize'
>;

export const diskPreviewServiceToken = createServiceToken<DiskPreviewService>('DiskPreviewService');

interface DiskPreviewNeeds {
  diskApi: DiskApi;
  /** Of the product's web site. */
  siteAddress: string;
  getVipState(): VipState | undefined;
}

/** Asks the service for what each way of looking into a file needs. */
export class DiskPreviewService {
  /** By the keys of their files. */
  private readonly askedPreviews = new Map<string, Promise<DocPreviewInfo>>();

  constructor(private readonly needs: DiskPreviewNeeds) {}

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
      return await readText(previewUrl);
    } catch (cause) {
      log.error('[DiskPreviewService] fetchTextContent failed', cause);
      const message = withReason(translate('获取文本文件内容失败'), cause);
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
    const { downloadUrl, downloadIp, fileSha1, channelCount, blockSize, cookie, speedLimit, fileSize } =
      withChannels(link, this.needs.getVipState());
    return { downloadUrl, downloadIp, fileSha1, channelCount, blockSize, cookie, speedLimit, fileSize };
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
      originalUrl: origin?.httpsDownloadUrl ?? origin?.downloadUrl ?? '',
      fileid: key,
      folderkey: parentKey,
      filename: name,
      createtime: modifyTime,
      modifytime: modifyTime,
      filesize: size,
      cookie: origin ? `${origin.cookieName ?? ''}=${origin.cookieValue ?? ''}` : '',
    };
  }
}
