import type { CSSProperties, ReactNode } from 'react';
import { joinClasses } from '../joinClasses';
import type { MessagePlacement } from './messageOptions';

const edge = 32;

/** Where a list stands in the window; a side that isn't named is centred. */
function placementStyle(placement: MessagePlacement): CSSProperties {
  const named = (side: string) => placement.split('-').includes(side);
  const middleX = !named('left') && !named('right');
  const middleY = !named('top') && !named('bottom');
  return {
    [named('right') ? 'right' : 'left']: middleX ? '50%' : edge,
    [named('bottom') ? 'bottom' : 'top']: middleY ? '50%' : edge,
    translate: `${middleX ? '-50%' : 0} ${middleY ? '-50%' : 0}`,
  };
}

interface MessageListProps {
  placement: MessagePlacement;
  zIndex?: number;
  children: ReactNode;
}

/** `aria-live` has the messages read out, also while an open dialog hides the rest of the page. */
export const MessageList = ({ placement, zIndex, children }: MessageListProps) => (
  <div
    className={joinClasses('lu-message__list', `lu-message--placement--${placement}`)}
    style={{ ...placementStyle(placement), zIndex }}
    aria-live="polite"
  >
    {children}
  </div>
);
