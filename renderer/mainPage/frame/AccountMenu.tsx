import { useRef } from 'react';
import { useAuth } from '../../foundation/account/useAuth';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { type Anchor, Avatar, Button, EllipsisText, Popover, Tag } from '../../kit';
import { MenuRow } from './MenuRow';
import { memberBadgeOf, membershipCardTitle, membershipLine, membershipOf } from './membershipTexts';
import { storageText } from './storageText';
import './AccountMenu.css';

interface AccountMenuProps {
  open: boolean;
  anchor: Anchor;
  onClose: () => void;
  onMembership: () => void;
  onHighSpeed: () => void;
  onFeedback: () => void;
  onAppeals: () => void;
  onSettings: () => void;
  onSignOut: () => void;
}

export function AccountMenu({ open, anchor, onClose, ...on }: AccountMenuProps) {
  const { userInfo } = useUser();
  const { loginProvider } = useAuth();
  const name = userInfo?.nickName || translate('用户');
  const isMember = Boolean(userInfo?.vipType);
  const provider = loginProvider && translate(loginProvider === 'tolvo' ? 'Tolvo登录' : 'Yelk登录');
  const { totalFlowSize = 0, usedFlowSize = 0 } = userInfo?.highSpeedFlowInfo ?? {};
  const thenClose = (run: () => void) => () => {
    onClose();
    run();
  };
  const about = [provider, membershipLine(userInfo)].filter(Boolean).join(' | ');
  const head = useRef<HTMLDivElement>(null);
  return (
    <Popover
      modal
      open={open}
      anchor={anchor}
      align="end"
      label={translate('用户头像')}
      beginning={head}
      onClose={onClose}
    >
      <div className="account-menu">
        {/* biome-ignore lint/a11y/useSemanticElements: it groups no fields */}
        <div
          ref={head}
          role="group"
          tabIndex={-1}
          aria-label={[name, memberBadgeOf(userInfo), about].join(', ')}
          className="account-menu__head"
        >
          <Avatar size={40} src={userInfo?.avatarUrl} name={name} membership={membershipOf(userInfo)} />
          <div className="account-menu__who">
            <div className="account-menu__name">
              <EllipsisText text={name} />
              <Tag theme={isMember ? 'lamp' : 'default'} text={memberBadgeOf(userInfo)} />
            </div>
            <EllipsisText className="account-menu__membership" text={about} />
          </div>
        </div>
        <div className="account-menu__card">
          <div className="account-menu__offer">
            <div className="account-menu__tier">{membershipCardTitle(userInfo)}</div>
            {translate('尊享6T超大空间及多种特权')}
          </div>
          <Button theme="lamp" size="small" onClick={on.onMembership}>
            {translate(isMember ? '立即续费' : '立即开通')}
          </Button>
        </div>
        {isMember ? (
          <MenuRow
            icon="turbo"
            label={translate('今日极速上传')}
            extra={storageText(Math.max(totalFlowSize - usedFlowSize, 0))}
          />
        ) : (
          <MenuRow icon="turbo" label={translate('开启每日极速上传')} onClick={thenClose(on.onHighSpeed)} />
        )}
        <MenuRow icon="help-circle" label={translate('帮助与反馈')} onClick={thenClose(on.onFeedback)} />
        <MenuRow icon="appeal" label={translate('我的申诉')} onClick={on.onAppeals} />
        <MenuRow icon="setting" label={translate('设置')} onClick={thenClose(on.onSettings)} />
        <hr className="account-menu__line" />
        <MenuRow icon="logout" label={translate('退出登录')} onClick={thenClose(on.onSignOut)} />
      </div>
    </Popover>
  );
}
