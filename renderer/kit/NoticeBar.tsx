import type { ReactNode } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { IconButton } from './IconButton';
import type { IconId } from './icons/icons';
import { KitIcon } from './icons/KitIcon';
import './NoticeBar.css';

const icons = {
  info: 'info-circle',
  warning: 'error-circle',
  lamp: 'crown',
  danger: 'error-circle',
} satisfies Record<string, IconId>;

interface NoticeBarProps {
  text: ReactNode;
  /** Something has just happened: screen readers say it at once. */
  isNews?: boolean;
  /** "lamp" is for memberships alone. */
  theme?: keyof typeof icons;
  action?: ReactNode;
  onClose?: () => void;
}

export const NoticeBar = ({ text, isNews, theme = 'info', action, onClose }: NoticeBarProps) => (
  <div className={`lu-notice lu-notice--${theme}`} role={isNews ? 'status' : undefined}>
    <KitIcon id={icons[theme]} size={16} />
    <span className="lu-notice__text">{text}</span>
    {action}
    {onClose && <IconButton icon="close" label={translate('关闭')} size="small" onClick={onClose} />}
  </div>
);
