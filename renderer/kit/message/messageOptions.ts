import type { MouseEvent, ReactElement, ReactNode } from 'react';

export type MessageTheme = 'info' | 'success' | 'warning' | 'error';

export type MessagePlacement =
  'center' | 'left' | 'right' | 'top' | 'bottom' | 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

export type MessageEnd = 'close-click' | 'duration-end';

type CloseButton =
  boolean | string | number | ReactElement<{ className?: string; onClick?: (event: MouseEvent) => void }>;

export interface MessageOptions {
  theme?: MessageTheme;
  content?: ReactNode;
  /** `true` shows the theme's icon. */
  icon?: boolean | ReactElement;
  closeBtn?: CloseButton | (() => CloseButton | undefined);
  /** Milliseconds; 0 keeps the message until it is closed. */
  duration?: number;
  placement?: MessagePlacement;
  zIndex?: number;
  onCloseBtnClick?: (event: MouseEvent) => void;
  onDurationEnd?: () => void;
  onClose?: (trigger: MessageEnd) => void;
}

export const messageDefaults = {
  theme: 'info',
  icon: true,
  duration: 3000,
  placement: 'top',
  zIndex: 6000,
} as const satisfies MessageOptions;

/** The options over the defaults; those without a value, and a duration that is none, don't count. */
export function completeMessageOptions(options: MessageOptions) {
  const given = Object.entries(options).filter(
    ([name, value]) =>
      value !== undefined && !(name === 'duration' && !(typeof value === 'number' && value >= 0)),
  );
  return { ...messageDefaults, ...(Object.fromEntries(given) as MessageOptions) };
}
