import { translate } from '../foundation/i18n/i18n';
import { Loading } from './Loading';
import './StartupPlaceholder.css';

/** What a page shows until it knows whose it is. */
export const StartupPlaceholder = () => (
  <div className="lu-startup">
    <Loading text={translate('正在加载…')} />
  </div>
);
