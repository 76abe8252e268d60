import { useCallback, useEffect, useState } from 'react';
import '../../../bridge/page/globals';
import { isWithinDomain } from '../../../common/hosts';
import { useUser } from '../../foundation/account/useUser';
import { useService } from '../../foundation/container/useService';
import { buildDesktopAid } from '../../foundation/helpers/desktopAid';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { useFreeMoment } from '../../foundation/page/freeMoment';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { Button, EmbeddedPageDialog, NoticeBar } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { activityOf } from './activityOf';
import { NotionApi } from './NotionApi';
import './NotionPopupDispatcher.css';

const log = createLogger('notices');

/** Tells of the service's present activity, in a page of its own and in a line above all pages. */
export function NotionPopupDispatcher() {
  const { inBrowser, signedIn } = useOpenAddress();
  const { popup, bar, closePopup, closeBar } = useActivity();

  const hasBar = bar !== undefined;
  useEffect(() => {
    // While the bar is there, pages hide their own offers.
    document.body.classList.toggle('vd-yellow-bar', hasBar);
    return () => document.body.classList.remove('vd-yellow-bar');
  }, [hasBar]);

  const open = (address = '') => {
    const { siteAddress, webDomain } = vdBuild;
    const aid = buildDesktopAid('notion_yellowbar');
    if (!address) return signedIn(`${siteAddress}/vip/privilege?isShowCouponAlert=1&aid=${aid}`);
    const isOurs = URL.canParse(address) && isWithinDomain(new URL(address).hostname, webDomain);
    return isOurs ? signedIn(address) : inBrowser(address);
  };

  return (
    <>
      {bar && (
        <NoticeBar
          theme="lamp"
          text={<span className="activity-bar__text">{bar.text}</span>}
          action={
            bar.button && (
              <Button theme="lamp" size="small" onClick={() => void open(bar.address)}>
                {bar.button}
              </Button>
            )
          }
          onClose={closeBar}
        />
      )}
      <EmbeddedPageDialog address={popup} label={translate('活动通知')} onClose={closePopup} />
    </>
  );
}

/** Asks until there is an answer, anew with each change of the account. */
function useActivity() {
  const request = useService(requestServiceToken);
  const { userInfo } = useUser();
  const [activity, setActivity] = useState<ReturnType<typeof activityOf>>();

  const isAsking = userInfo !== null && activity === undefined;
  useEffect(() => {
    if (!isAsking) return;
    let isGone = false;
    new NotionApi(request).fetchActNotionInfo().then(
      answer => {
        log.info('[NotionPopupDispatcher] fetchActNotionInfo rsp =', JSON.stringify(answer));
        if (!isGone) setActivity(activityOf(answer.notion));
      },
      error => log.warn('[NotionPopupDispatcher] fetchActNotionInfo 失败:', error),
    );
    return () => {
      isGone = true;
    };
  }, [isAsking, userInfo, request]);

  const popup = activity?.popup;
  const [isThere, setThere] = useState(false);
  useEffect(() => {
    if (!popup) return;
    // A page that can't be had isn't worth a dialog.
    request.rest({ url: popup, isForeign: true }).then(
      () => setThere(true),
      error => log.warn('[NotionPopupDispatcher] 活动页面加载失败，跳过展示:', error),
    );
  }, [popup, request]);
  const isTime = useFreeMoment(popup !== undefined && isThere);

  const hide = (part: 'popup' | 'bar') => setActivity(shown => ({ ...shown, [part]: undefined }));
  return {
    ...activity,
    popup: isTime ? popup : undefined,
    closePopup: useCallback(() => hide('popup'), []),
    closeBar: () => hide('bar'),
  };
}
