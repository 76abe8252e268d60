import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { useFreeMoment } from '../../foundation/page/freeMoment';
import { Button, NoticeBar } from '../../kit';
import { beaconExpandTipsShow } from '../../telemetry/usageBeacon';
import { SpaceNoticeDialog } from './SpaceNoticeDialog';
import { spaceNoticeOf } from './spaceNoticeOf';

interface SpaceNoticeDispatcherProps {
  /** Another number shows the notice again. */
  forceShowTrigger: number;
  onSignOut: () => void;
}

/** Tells an account that its storage is full or frozen. Once that was dismissed, a line above the pages goes on. */
export function SpaceNoticeDispatcher({ forceShowTrigger, onSignOut }: SpaceNoticeDispatcherProps) {
  const { userInfo, isRecalled, spaceCleanInfo } = useUser();
  const { pathname } = useLocation();
  const [dismissed, setDismissed] = useState<number>();
  const [wantsDetails, setWantsDetails] = useState(false);
  const [isBarClosed, setBarClosed] = useState(false);
  // Nobody is told unasked what may be over since the last time.
  const isCurrent = !isRecalled || forceShowTrigger > 0;
  const notice = userInfo && isCurrent ? spaceNoticeOf(userInfo, Date.now()) : undefined;
  const isOpen = notice !== undefined && (wantsDetails || dismissed !== forceShowTrigger);
  const isUnasked = !wantsDetails && forceShowTrigger === 0;
  const isTime = useFreeMoment(isOpen && isUnasked);
  const isFull = notice?.kind === 'full';

  useEffect(() => {
    if (isFull) beaconExpandTipsShow();
  }, [isFull]);

  if (!notice) return null;
  if (isOpen) {
    if (isUnasked && !isTime) return null;
    return (
      <SpaceNoticeDialog
        notice={notice}
        isUnasked={isUnasked}
        onClose={() => {
          setDismissed(forceShowTrigger);
          setWantsDetails(false);
        }}
        onSignOut={onSignOut}
      />
    );
  }
  if (notice.kind === 'frozen' || isBarClosed || pathname.startsWith('/transfer')) return null;
  return (
    <NoticeBar
      theme={isFull ? 'warning' : 'danger'}
      text={
        isFull
          ? translate('存储空间已满，请尽快清理或扩容')
          : translate('当前账号有被冻结风险，{{leftDays}}天后账号将被冻结', {
              leftDays: spaceCleanInfo.leftCleaningDays,
            })
      }
      action={
        <Button variant="text" size="small" onClick={() => setWantsDetails(true)}>
          {translate('了解详情')}
        </Button>
      }
      onClose={() => setBarClosed(true)}
    />
  );
}
