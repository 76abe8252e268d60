import { useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { selectUserInfo } from '../../foundation/account/useUser';
import { SafeBoxError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { ConfirmDialog } from '../../kit';
import { tellWaiting } from '../../kit/message/feedbackToast';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { useSafeBoxSetupStatus } from '../safeBoxState';
import { useSafeBox } from '../service/useSafeBox';
import { beaconVipUpgradePrompt, safeBoxMoveAid, safeBoxVipPageUrl } from '../vipPrompt';
import { SafeBoxVipDialog } from './SafeBoxVipDialog';

type Obstacle = 'not_member' | 'vip_expired' | 'not_setup';

const obstacleIn = (text: string): Obstacle | undefined =>
  (['not_member', 'vip_expired', 'not_setup'] as const).find(obstacle => obstacle === text);

/** Stands before a move into the safe box, and tells what an account lacks for it. */
export function useSafeBoxGuard() {
  const status = useSafeBoxSetupStatus();
  const { checkStatus } = useSafeBox();
  const { isVip = false, isSuperVip = false } = useAppSelector(selectUserInfo)?.vipDetail ?? {};
  const { signedIn } = useOpenAddress();
  const navigate = useNavigate();
  const [told, setTold] = useState<Obstacle>();
  // The obstacle may be gone since the dialog came up.
  const obstacle = told === status ? told : undefined;

  const hasAsked = useRef(false);
  useEffect(() => {
    if (status !== 'unknown' || hasAsked.current) return;
    hasAsked.current = true;
    // Until this is known, nothing is held back: the service refuses what can't move in, and says why.
    checkStatus.run().catch(() => {});
  }, [status, checkStatus]);

  const tellUsage = (event: Parameters<typeof beaconVipUpgradePrompt>[0]) =>
    beaconVipUpgradePrompt(event, {
      position: 'list',
      function: 'safebox',
      vipType: { isVip, isSuperVip },
      aid: safeBoxMoveAid,
    });
  /** Answers whether there is something to tell. */
  const tell = (found: Obstacle | undefined): boolean => {
    if (!found) return false;
    setTold(found);
    if (found !== 'not_setup') tellUsage('harbel-vip_upgrade_pop-show');
    return true;
  };
  /** Somebody may have paid since, or set the box up elsewhere. */
  const findObstacle = async () => {
    const known = obstacleIn(status);
    if (!known) return undefined;
    const current = await tellWaiting(checkStatus.run().catch(() => undefined));
    return current ? obstacleIn(current) : known;
  };
  const close = () => setTold(undefined);

  return {
    /** Does it, unless it can't work. */
    guard: async (action: () => void): Promise<void> => {
      if (!tell(await findObstacle())) action();
    },
    /** Whether a dialog tells of this failure. */
    handleMoveInError: (error: unknown): boolean =>
      error instanceof SafeBoxError && tell(obstacleIn(error.code.replace('safeBox/', ''))),
    dialogs: (
      <>
        <ConfirmDialog
          open={obstacle === 'not_setup'}
          title={translate('未移入成功')}
          content={translate('请先开启保险箱')}
          detail={translate('首次开启后，后续可正常添加文件')}
          okText={translate('开启保险箱')}
          onConfirm={() => {
            close();
            void navigate('/safe-box');
          }}
          onCancel={close}
        />
        <SafeBoxVipDialog
          open={obstacle === 'not_member' || obstacle === 'vip_expired'}
          variant={obstacle === 'vip_expired' ? 'renew' : 'open'}
          onClose={close}
          onOpenVip={() => {
            tellUsage('harbel-vip_upgrade_pop-click');
            void signedIn(safeBoxVipPageUrl());
          }}
        />
      </>
    ),
  };
}
