import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { KitIcon } from '../kit';
import './TitleBar.css';

/** Windows draws no close button of its own here. */
export function TitleBar() {
  const { os, window } = usePlatform();
  return (
    <header className="settings-title">
      {translate('设置')}
      {os.platform === 'win' && (
        <button
          type="button"
          className="vd-settings-titlebar__close"
          title={translate('关闭')}
          aria-label={translate('关闭')}
          onClick={() => void window.close()}
        >
          <KitIcon id="close" size={16} />
        </button>
      )}
    </header>
  );
}
