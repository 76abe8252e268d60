import type { Ref } from 'react';
import { type IconId, joinClasses, KitIcon } from '../../kit';
import { disabledButtonProps } from '../../kit/disabledButton';
import './ShareWay.css';

interface ShareWayProps {
  ref?: Ref<HTMLButtonElement>;
  icon: IconId;
  label: string;
  isMain?: boolean;
  disabled: boolean;
  onClick: () => void;
}

/** One way to pass a link on: a round button with its label below. */
export const ShareWay = ({ ref, icon, label, isMain = false, disabled, onClick }: ShareWayProps) => (
  <button
    ref={ref}
    type="button"
    className={joinClasses('share-way', isMain && 'share-way--main')}
    onClick={event => {
      // What has the focus may be disabled while the link is made.
      event.currentTarget.focus();
      onClick();
    }}
    {...(disabled && disabledButtonProps)}
  >
    <span className="share-way__sign">
      <KitIcon id={icon} size={20} />
    </span>
    {label}
  </button>
);
