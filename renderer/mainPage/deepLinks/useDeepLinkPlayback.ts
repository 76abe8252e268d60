import { useEffect, useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { diskDownloadServiceToken } from '../../drive/services/DiskDownloadService';
import { diskPreviewServiceToken } from '../../drive/services/DiskPreviewService';
import { selectIsUnlocked, selectUserInfo } from '../../foundation/account/useUser';
import { useService } from '../../foundation/container/useService';
import { createLogger } from '../../foundation/log';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { useAppSelector } from '../../foundation/store/appState';
import { playVideo } from '../../preview/playVideo';
import type { LinkParams } from './DownloadLinks';

const log = createLogger('useDeepLinkPlayback');

/**
 * Plays what links from the browser name: a film of the user's own drive, or the first of a share. The newest link waits
 * for the account, since the click that starts the client comes before it.
 */
export function useDeepLinkPlayback(): void {
  const previewService = useService(diskPreviewServiceToken);
  const downloads = useService(diskDownloadServiceToken);
  const platform = usePlatform();
  const vipType = useAppSelector(selectUserInfo)?.vipType ?? 0;
  const isUnlocked = useAppSelector(selectIsUnlocked);
  const [link, setLink] = useState<LinkParams>();

  useEffect(
    () =>
      vdBridge.onDeepLink(({ action, params }) => {
        if (action === 'playVideo') setLink(params);
      }),
    [],
  );

  useEffect(() => {
    if (!link || !isUnlocked) return;
    setLink(undefined);
    const play = (item: DiskItem) => playVideo(item, { previewService, platform, vipType });
    const playShare = async (shareKey: string) => {
      const { fileList, dirList, pdirKey } = await downloads.resolveShareKey(shareKey);
      const item = fileList[0] ?? dirList[0];
      if (!item) return log.warn('[useDeepLinkHandler] shareKey 解析结果为空');
      await play({ ...item, parentKey: pdirKey || item.parentKey });
    };
    const follow = async (params: LinkParams) => {
      const file = ownFileOf(params);
      const shareKey = params.shareKey || params.share_key;
      if (file) {
        await play(file).catch(error => log.error('[useDeepLinkHandler] 直接文件播放失败:', error));
      } else if (shareKey) {
        await playShare(shareKey).catch(error => log.error('[useDeepLinkHandler] 外链播放失败:', error));
      } else {
        log.warn(
          '[useDeepLinkHandler] playVideo 缺少必填参数（既没有 pdir_key+file_id 也没有 shareKey）:',
          params,
        );
      }
    };
    void follow(link);
  }, [link, isUnlocked, previewService, downloads, platform, vipType]);
}

function ownFileOf({ file_id: key, pdir_key: parentKey, filename }: LinkParams): DiskItem | undefined {
  if (!key || !parentKey) return undefined;
  return { key, parentKey, name: filename || key, isDir: false, size: 0, modifyTime: Date.now() };
}
