import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink } from '../../../common/downloadLink';
import { SafeBoxError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { SafeBoxApi } from '../api/SafeBoxApi';
import type { SafeToken } from './SafeToken';
import { failingWith } from './safeBoxFailures';

interface FilesNeeds {
  api: SafeBoxApi;
  token: SafeToken;
  nativeOpen: PlatformAdapter['nativeOpen'];
}

/** Fetches files, and has them opened in applications of this machine. */
export class SafeBoxFiles {
  /** The host keeps a copy of each until it is told to remove it. */
  private opened = new Set<string>();

  constructor(private readonly needs: FilesNeeds) {}

  getLink = async ({ key, parentKey }: DiskItem): Promise<DownloadLink> => {
    const file = { pdirKey: parentKey, fileId: key };
    const { link } = await this.needs.token
      .ask(token => this.needs.api.getDownloadLink(token, file))
      .catch(failingWith('download_info_failed', '获取下载信息失败'));
    if (link) return link;
    throw new SafeBoxError({ code: 'safeBox/download_info_failed', message: translate('获取下载信息失败') });
  };

  /** Nothing opens any more when the box was locked or the request cancelled meanwhile. */
  open = async (item: DiskItem, request: AbortSignal): Promise<void> => {
    const { opened } = this;
    const link = await this.getLink(item);
    if (opened !== this.opened || request.aborted) return;
    opened.add(item.key);
    await this.needs.nativeOpen.open({
      ...link,
      source: 'safe-box',
      fileId: item.key,
      fileName: item.name,
      pdirKey: item.parentKey,
      ppdirKey: '',
    });
  };

  closeAll(): void {
    for (const key of this.opened) void this.needs.nativeOpen.cancel(key).catch(() => {});
    this.opened = new Set();
  }
}
