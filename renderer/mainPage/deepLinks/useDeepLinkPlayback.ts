import { useEffect, useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { diskDownloadServiceToken } from '../../drive/services/DiskDownloadService';
import { selectIsUnlocked } from '../../foundation/account/useUser';
import { useService } from '../../foundation/container/useService';
import { createLogger } from '../../foundation/log';
import { useAppSelector } from '../../foundation/store/appState';
import { attempt } from '../../kit/message/attempt';
import { tellWaiting } from '../../kit/message/feedbackToast';
import { filmPlayerToken } from '../../preview/FilmPlayer';
import type { LinkParams } from './DownloadLinks';

const log = createLogger('useDeepLinkPlayback');

/**
 * Plays what links from the browser name: a film of the user's own drive, or the first of a share. The newest link waits
 * for the account, since the click that starts the client comes before it.
 */
export function useDeepLinkPlayback(): void {
  const films = useService(filmPlayerToken);
  const downloads = useService(diskDownloadServiceToken);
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
    const playShare = async (shareKey: string) => {
      const { fileList, dirList, pdirKey } = await downloads.resolveShareKey(shareKey);
      const item = fileList[0] ?? dirList[0];
      if (!item) return log.warn('[useDeepLinkHandler] shareKey 解析结果为空');
      await films.play({ ...item, parentKey: pdirKey || item.parentKey });
    };
    const follow = async (params: LinkParams) => {
      const file = ownFileOf(params);
      const shareKey = params.shareKey || params.share_key;
      if (file) {
        await films.play(file);
      } else if (shareKey) {
        await attempt(() => playShare(shareKey));
      } else {
        log.warn(
          '[useDeepLinkHandler] playVideo 缺少必填参数（既没有 pdir_key+file_id 也没有 shareKey）:',
          params,
        );
      }
    };
    void tellWaiting(follow(link));
  }, [link, isUnlocked, downloads, films]);
}

function ownFileOf({ file_id: key, pdir_key: parentKey, filename }: LinkParams): DiskItem | undefined {
  if (!key || !parentKey) return undefined;
  return { key, parentKey, name: filename || key, isDir: false, size: 0, modifyTime: Date.now() };
}
