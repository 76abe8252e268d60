import { translate } from '../foundation/i18n/i18n';
import { KitIcon } from '../kit/icons/KitIcon';

/** The caption buttons, where the system draws none. */
export function WindowControls({ isMaximized }: { isMaximized: boolean }) {
  const { minimize, maximize, unmaximize, close } = vdBridge.window;
  return (
    <div className="window-controls">
      <button type="button" aria-label={translate('最小化')} onClick={minimize}>
        <KitIcon id="minimize" size={16} />
      </button>
      <button
        type="button"
        aria-label={isMaximized ? translate('还原') : translate('最大化')}
        onClick={isMaximized ? unmaximize : maximize}
      >
        <KitIcon id={isMaximized ? 'restore' : 'maximize'} size={16} />
      </button>
      <button type="button" className="window-close" aria-label={translate('关闭')} onClick={close}>
        <KitIcon id="close" size={16} />
      </button>
    </div>
  );
}
