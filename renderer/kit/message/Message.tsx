import { cloneElement, type MouseEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import type { IconId } from '../icons/icons';
import { KitIcon } from '../icons/KitIcon';
import { joinClasses } from '../joinClasses';
import { type MessageOptions, type MessageTheme, messageDefaults } from './messageOptions';
import './Message.css';

const themeIcons: Record<MessageTheme, IconId> = {
  info: 'info-circle',
  success: 'check-circle',
  warning: 'error-circle',
  error: 'error-circle',
};

interface MessageProps extends Omit<MessageOptions, 'placement' | 'zIndex'> {
  children?: ReactNode;
}

export function Message(props: MessageProps) {
  const {
    theme = messageDefaults.theme,
    icon = messageDefaults.icon,
    duration = messageDefaults.duration,
  } = props;
  const { content, children, closeBtn } = props;
  const [hovered, setHovered] = useState(false);

  const endByTime = useEffectEvent(() => {
    props.onDurationEnd?.();
    props.onClose?.('duration-end');
  });
  useEffect(() => {
    if (hovered || duration <= 0) return;
    const timer = setTimeout(endByTime, duration);
    return () => clearTimeout(timer);
  }, [hovered, duration]);

  return (
    <div
      className={joinClasses('lu-message', `lu-is-${theme}`, Boolean(closeBtn) && 'lu-is-closable')}
      // Not on entering: a message may come up where the pointer rests, and would hide what is typed there.
      onPointerMove={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
    >
      {icon === true ? <KitIcon className="lu-message__icon" id={themeIcons[theme]} size={18} /> : icon}
      <span className="lu-message__text">{content ?? children}</span>
      <CloseButton
        closeBtn={closeBtn}
        onClick={event => {
          props.onCloseBtnClick?.(event);
          props.onClose?.('close-click');
        }}
      />
    </div>
  );
}

function CloseButton({
  closeBtn,
  onClick,
}: Pick<MessageOptions, 'closeBtn'> & { onClick: (event: MouseEvent) => void }) {
  const button = typeof closeBtn === 'function' ? closeBtn() : closeBtn;
  if (button === undefined || button === false) return null;
  if (typeof button === 'object')
    return cloneElement(button, {
      className: joinClasses('lu-message__close', button.props.className),
      onClick: event => {
        button.props.onClick?.(event);
        onClick(event);
      },
    });
  return (
    <button type="button" className="lu-message__close" aria-label={translate('关闭')} onClick={onClick}>
      {button === true ? <KitIcon id="close" size={16} /> : button}
    </button>
  );
}
