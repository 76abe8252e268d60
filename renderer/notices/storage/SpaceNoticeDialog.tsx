import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { TextLink } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { tellWaiting } from '../../kit/message/feedbackToast';
import { type Notice, NoticeDialog } from './NoticeDialog';
import { RulesLink } from './RulesLink';
import type { SpaceNotice } from './spaceNoticeOf';
import { storageDeadlineDate } from './storageDeadlineDate';
import { slot, TextWith } from './TextWith';
import { useWaysOut } from './useWaysOut';

interface SpaceNoticeDialogProps {
  notice: SpaceNotice;
  isUnasked: boolean;
  onClose: () => void;
  onSignOut: () => void;
}

export function SpaceNoticeDialog({ notice, isUnasked, onClose, onSignOut }: SpaceNoticeDialogProps) {
  const ways = useWaysOut();
  const { fetchUserInfo } = useUser();
  const refresh = () => void tellWaiting(attempt(() => fetchUserInfo.runOrThrow()));
  const thenClose = (label: string, run: () => void) => ({
    label,
    onClick() {
      run();
      onClose();
    },
  });
  const upgrade = (aid: string) => thenClose(translate('升级存储空间'), () => ways.buySpace(aid));
  const cleanUp = thenClose(translate('清理存储空间'), ways.cleanUp);
  const rules = (
    <TextWith text={translate('账号冻结后，您将无法使用Harbel。了解更多，请查看{{rules}}', { rules: slot })}>
      <RulesLink />
    </TextWith>
  );

  const contentOf = (): Notice => {
    switch (notice.kind) {
      case 'expired':
        return {
          title: translate('您的会员已过期'),
          content: translate(
            '当前账号存储空间已满，快来开通会员重享超大存储空间、极速上传下载、在线解压等多重特权吧。',
          ),
          hasPicture: true,
          main: thenClose(translate('立即续费'), () => ways.becomeMember('zoviv_vip_expired_renew')),
          other: cleanUp,
          footnote: rules,
        };
      case 'warning':
        return {
          title: translate('当前账号存储空间已满'),
          content: translate(
            '当前账号存储空间已满，{{daysUntilFrozen}}天后账号将被冻结，账号冻结后，将无法使用Harbel网盘服务。建议立即升级存储空间或清理云盘容量至可用存储空间内。',
            notice,
          ),
          hasPicture: true,
          main: upgrade('zoviv_vip_expired_warning'),
          other: cleanUp,
          footnote: rules,
        };
      case 'danger':
        return {
          title: translate('当前账号有被冻结风险'),
          content: translate(
            '当前账号存储空间已满，{{daysUntilFrozen}}天后账号将被冻结，账号冻结后将无法使用Harbel。建议立刻升级存储空间或清理云盘容量至可用存储空间内。',
            notice,
          ),
          danger: true,
          main: upgrade('zoviv_vip_expired_danger'),
          other: thenClose(translate('清理云盘'), ways.cleanUp),
          footnote: rules,
        };
      case 'full':
        return notice.isSuperMember
          ? {
              title: translate('存储空间不足'),
              content: translate('存储空间已满，请清理空间或者购买更多的存储空间'),
              hasPicture: true,
              main: thenClose(translate('立即购买'), () => ways.buySpace('zoviv_spaceinfo_notenougth')),
            }
          : {
              title: translate('存储空间不足'),
              content: translate('超级会员尊享 6TB 超大存储空间'),
              hasPicture: true,
              main: thenClose(translate('开通超级会员'), () =>
                ways.becomeMember('zoviv_spaceinfo_notenougth&type=svip'),
              ),
            };
      case 'overQuota':
        return {
          title: translate('存储空间超额提醒'),
          content: (
            <>
              <p>
                <TextWith
                  text={translate(
                    '亲爱的Harbel用户：很抱歉地通知您，您的账号存储空间已超额，为确保您能正常使用存储服务，请尽快于{{deadline}}，选择「升级存储空间」或「清理存储空间」进行处理。',
                    { deadline: slot },
                  )}
                >
                  <strong>
                    {translate('{{frozenDeadline}} 24时前', {
                      frozenDeadline: storageDeadlineDate(notice.leftDays - 1),
                    })}
                  </strong>
                </TextWith>
              </p>
              <p>{translate('若逾期未处理，平台将对您的账号及存储空间进行冻结。感谢您的理解与支持！')}</p>
            </>
          ),
          main: upgrade('zoviv_popup_cleanperiod_remind'),
          other: cleanUp,
          footnote: rules,
        };
      case 'frozen':
        return {
          title: translate('当前账号已冻结'),
          content: (
            <>
              <p>
                <TextWith
                  text={translate(
                    '亲爱的Harbel用户：很抱歉地再次通知您，您的账号由于超额存储未及时处理，根据平台{{rules}}现已被冻结。',
                    { rules: slot },
                  )}
                >
                  <RulesLink name={translate('《超额存储管理规则》')} />
                </TextWith>
              </p>
              <p>
                {translate(
                  '为确保您能正常使用存储服务，请尽快于 {{frozenDeadline}} 24时前进行解冻处理。若逾期未处理，平台将进行数据清理及存储空间回收。感谢您的理解与支持！',
                  { frozenDeadline: storageDeadlineDate(notice.leftDays) },
                )}
              </p>
            </>
          ),
          danger: true,
          closable: false,
          main: { label: translate('立即解冻'), onClick: ways.unfreeze },
          other: { label: translate('退出登录'), onClick: onSignOut },
          footnote: (
            <>
              <div>
                <TextWith text={translate('如已续费，解除冻结状态请点击{{refresh}}', { refresh: slot })}>
                  <TextLink onClick={refresh}>{translate('刷新页面')}</TextLink>
                </TextWith>
              </div>
              <div>
                <TextWith
                  text={translate('账号冻结超过30天将自动重置账号，账号数据将被清理，了解{{rules}}', {
                    rules: slot,
                  })}
                >
                  <RulesLink />
                </TextWith>
              </div>
            </>
          ),
        };
    }
  };
  return <NoticeDialog notice={contentOf()} isUnasked={isUnasked} onClose={onClose} />;
}
