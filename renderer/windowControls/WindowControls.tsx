import type { MouseEventHandler } from 'react';
import { translate } from '../foundation/i18n/i18n';
import type { IconId } from '../kit/icons/icons';
import { KitIcon } from '../kit/icons/KitIcon';
import './WindowControls.css';

/** The caption buttons, where the system draws none. */
export function WindowControls({ isMaximized }: { isMaximized: boolean }) {
  const { minimize, maximize, unmaximize, close } = vdBridge.window;
  return (
    <div className="window-controls">
      <Control icon="minimize" label={translate('最小化')} onClick={minimize} />
      {isMaximized ? (
        <Control icon="restore" label={translate('还原')} onClick={unmaximize} />
      ) : (
        <Control icon="maximize" label={translate('最大化')} onClick={maximize} />
      )}
      <Control icon="close" label={translate('关闭')} onClick={close} />
    </div>
  );
}

const Control = ({ icon, label, onClick }: { icon: IconId; label: string; onClick: MouseEventHandler }) => (
  <button type="button" data-control={icon} title={label} aria-label={label} onClick={onClick}>
    <KitIcon id={icon} size={16} />
  </button>
);
