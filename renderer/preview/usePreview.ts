import { useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import { selectUserInfo } from '../foundation/account/useUser';
import { useService } from '../foundation/container/useService';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { usePlatform } from '../foundation/platform/usePlatform';
import { useAppSelector } from '../foundation/store/appState';
import { nativeOpenServiceToken } from '../transfer/nativeEdit/NativeOpenService';
import { previewFile } from './previewFile';
import { previewTypeOf } from './previewTypeOf';

/** What a page needs to show files. */
export function usePreview() {
  const previewService = useService(diskPreviewServiceToken);
  const nativeOpen = useService(nativeOpenServiceToken);
  const platform = usePlatform();
  const vipType = useAppSelector(selectUserInfo)?.vipType ?? 0;
  const preview = useMemo(
    () => (item: DiskItem) => previewFile(item, { previewService, nativeOpen, platform, vipType }),
    [previewService, nativeOpen, platform, vipType],
  );
  return {
    previewFile: useAsyncAction(preview, { trackState: false }),
    /** Whoever clicks on a film may be about to open it. */
    prelaunchPlayer(item: DiskItem): void {
      if (previewTypeOf(item) === 'video') void platform.player?.prelaunch();
    },
  };
}
