import { type ReactNode, useCallback, useRef, useState } from 'react';
import { channels } from '../../../bridge/channels';
import { usePhotosAhead } from '../../album/library/usePhotosAhead';
import { usePasteToLocal } from '../../clipboard/usePasteToLocal';
import type { UserInfo } from '../../foundation/account/records';
import { useAuth } from '../../foundation/account/useAuth';
import { useUser } from '../../foundation/account/useUser';
import { useService } from '../../foundation/container/useService';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Avatar, Button, EmbeddedPageDialog, ErrorBoundary } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { NotionPopupDispatcher } from '../../notices/activities/NotionPopupDispatcher';
import { AdPopupDispatcher } from '../../notices/ads/AdPopupDispatcher';
import { AccountResetNotice } from '../../notices/storage/AccountResetNotice';
import { SpaceNoticeDispatcher } from '../../notices/storage/SpaceNoticeDispatcher';
import { spaceNoticeOf } from '../../notices/storage/spaceNoticeOf';
import { CutShortMoves } from '../../safebox/CutShortMoves';
import { GlobalSearchBox } from '../../search/GlobalSearchBox';
import {
  beaconHighSpeed,
  beaconSaveProgress,
  beaconVipEntry,
  beaconVipPayPage,
} from '../../telemetry/usageBeacon';
import { ConflictDialogHost } from '../../transfer/conflicts/ConflictDialogHost';
import { transferServiceToken } from '../../transfer/service/TransferService';
import { AccountMenu } from './AccountMenu';
import { BetaMenu } from './BetaMenu';
import { useClientConfig } from './clientConfig';
import { DeveloperOptionsDialog } from './DeveloperOptionsDialog';
import { IconSidebar } from './IconSidebar';
import { MoreMenu } from './MoreMenu';
import { membershipOf } from './membershipTexts';
import { ShellLayout } from './ShellLayout';
import { SignOutDialog } from './SignOutDialog';
import { StorageButton } from './StorageButton';
import { TopBar } from './TopBar';
import { useFocusRefresh } from './useFocusRefresh';
import { useSidebar } from './useSidebar';
import { useSignOut } from './useSignOut';
import { useSurveyAutoPopup } from './useSurveyAutoPopup';
import './AppShell.css';

/** From here on the storage is nearly full, and its notice says more than its page. */
const nearlyFull = 0.9;

/** The frame around every page of a signed-in account. */
export function AppShell({ children }: { children: ReactNode }) {
  const { app, env, ipc } = usePlatform();
  const { uin } = useAuth();
  const { userInfo } = useUser();
  const signOut = useSignOut();
  const { nameQuestions } = useService(transferServiceToken);
  const { inBrowser, signedIn, inWebWindow } = useOpenAddress();
  const { entries, moreMenu } = useSidebar();
  const site = env.get().apiBaseUrl;
  const config = useClientConfig(`${site}/config/client.json`);
  const avatar = useRef<HTMLButtonElement>(null);
  const [isAccountOpen, setAccountOpen] = useState(false);
  const [isSigningOut, setSigningOut] = useState(false);
  const [embedded, setEmbedded] = useState<string>();
  const [storageNotices, setStorageNotices] = useState(0);
  const [showsDeveloperOptions, setShowsDeveloperOptions] = useState(false);

  const ownFeedbackPage = `${site}/feedback.html?pc`;
  const surveyPage = config.surveyUrl ?? `${site}/survey`;
  const openSurvey = (address: string) => void inWebWindow(address, translate('问卷调研'));
  useSurveyAutoPopup({ enabled: config.surveyShow, url: surveyPage, open: openSurvey });
  useFocusRefresh();
  usePhotosAhead();
  usePasteToLocal();

  const openMembershipCentre = () => void signedIn(`${site}/vip?isShowWebpayBox=1&aid=desktop`);
  const showStorage = (info: UserInfo) => {
    beaconSaveProgress();
    const isNearlyFull = info.usedSpace >= nearlyFull * info.totalSpace;
    if (isNearlyFull && spaceNoticeOf(info, Date.now())) setStorageNotices(count => count + 1);
    else void signedIn(`${site}/vip/capacity`);
  };

  const actions = (
    <>
      <Button
        className="membership-button"
        variant="text"
        icon="crown"
        onClick={() => {
          beaconVipPayPage();
          openMembershipCentre();
        }}
      >
        {translate('会员中心')}
      </Button>
      {userInfo && userInfo.totalSpace > 0 && (
        <StorageButton
          usedSpace={userInfo.usedSpace}
          totalSpace={userInfo.totalSpace}
          onClick={() => showStorage(userInfo)}
        />
      )}
      <button
        ref={avatar}
        type="button"
        className="avatar-button"
        aria-label={translate('用户头像')}
        aria-expanded={isAccountOpen}
        onClick={() => setAccountOpen(!isAccountOpen)}
      >
        <Avatar
          src={userInfo?.avatarUrl}
          name={userInfo?.nickName ?? ''}
          membership={membershipOf(userInfo)}
        />
      </button>
      <AccountMenu
        open={isAccountOpen}
        anchor={avatar}
        onClose={useCallback(() => setAccountOpen(false), [])}
        onMembership={() => {
          beaconVipEntry();
          void signedIn(`${site}/vip/privilege?isShowWebpayBox=1&aid=ele_account_menu`);
        }}
        onHighSpeed={() => {
          beaconHighSpeed();
          openMembershipCentre();
        }}
        onFeedback={() => setEmbedded(ownFeedbackPage)}
        onAppeals={() => void signedIn(`${site}/appeal/my_appeal`)}
        onSettings={() => void ipc.invoke(channels.settings.openSettings)}
        onSignOut={() => setSigningOut(true)}
      />
    </>
  );

  const betaMenu = config.isBeta && (
    <BetaMenu
      config={config}
      onFeedback={() => {
        const address = config.feedbackUrl ?? ownFeedbackPage;
        if (address === ownFeedbackPage) setEmbedded(address);
        else void inBrowser(address);
      }}
      onSurvey={() => openSurvey(surveyPage)}
      onOldVersion={() => void inBrowser(`${site}/download.html`)}
    />
  );

  return (
    <>
      <ShellLayout
        titleSlot={<TopBar betaSlot={betaMenu} searchSlot={<GlobalSearchBox />} actionsSlot={actions} />}
        iconSidebarSlot={
          <>
            <IconSidebar {...entries} />
            <MoreMenu
              {...moreMenu}
              onDeveloperOptions={
                uin && config.devList.includes(uin) ? () => setShowsDeveloperOptions(true) : undefined
              }
            />
          </>
        }
        contentSlot={
          <>
            <div className="shell__notices">
              <ErrorBoundary small>
                <AccountResetNotice />
                <CutShortMoves />
                <SpaceNoticeDispatcher forceShowTrigger={storageNotices} onSignOut={() => void signOut()} />
                <NotionPopupDispatcher />
                <AdPopupDispatcher />
              </ErrorBoundary>
            </div>
            <div className="shell__page">{children}</div>
          </>
        }
      />
      <ConflictDialogHost questions={nameQuestions} />
      <EmbeddedPageDialog
        address={embedded}
        label={translate('帮助与反馈')}
        onClose={useCallback(() => setEmbedded(undefined), [])}
      />
      {showsDeveloperOptions && (
        <DeveloperOptionsDialog
          uid={uin ?? ''}
          version={app.getVersion()}
          onClose={() => setShowsDeveloperOptions(false)}
        />
      )}
      <SignOutDialog
        open={isSigningOut}
        onCancel={() => setSigningOut(false)}
        onConfirm={() => {
          setSigningOut(false);
          void signOut();
        }}
      />
    </>
  );
}
