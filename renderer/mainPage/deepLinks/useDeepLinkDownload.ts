import { useEffect, useMemo } from 'react';
import { diskDownloadServiceToken } from '../../drive/services/DiskDownloadService';
import { useAuth } from '../../foundation/account/useAuth';
import { selectIsUnlocked } from '../../foundation/account/useUser';
import { useService } from '../../foundation/container/useService';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { useAppSelector } from '../../foundation/store/appState';
import { showFailure } from '../../kit/message/feedbackToast';
import { transferServiceToken } from '../../transfer/service/TransferService';
import { useSignOut } from '../frame/useSignOut';
import { askToSwitchAccount } from './askToSwitchAccount';
import { DownloadLinks, type LinkParams } from './DownloadLinks';
import { downloadShare } from './downloadShare';

/** Downloads what links from the browser name, once somebody is signed in and has given the independent password. */
export function useDeepLinkDownload(): void {
  const downloads = useService(diskDownloadServiceToken);
  const transfers = useService(transferServiceToken);
  const { ipc } = usePlatform();
  const { loaded, isAuthenticated, uin } = useAuth();
  const signOut = useSignOut();
  const isUnlocked = useAppSelector(selectIsUnlocked);
  const share = useMemo(
    () => (link: LinkParams) => downloadShare(link.share_key, { downloads, transfers, ipc }),
    [downloads, transfers, ipc],
  );
  const { runOrThrow } = useAsyncAction(share, { trackState: false });
  const links = useMemo(() => {
    const download = async (link: LinkParams) => {
      try {
        await runOrThrow(link);
      } catch (error) {
        showFailure(messageOf(error) || translate('操作失败'));
      }
    };
    const refuse = () => showFailure(translate('解析外链失败'));
    return new DownloadLinks({ download, refuse, askToSwitch: askToSwitchAccount, signOut });
  }, [runOrThrow, signOut]);

  useEffect(
    () =>
      vdBridge.onDeepLink(({ action, params }) => {
        if (action === 'download') links.add(params);
      }),
    [links],
  );
  const account = loaded && isAuthenticated && isUnlocked ? (uin ?? '') : undefined;
  useEffect(() => links.setAccount(account), [links, account]);
}
