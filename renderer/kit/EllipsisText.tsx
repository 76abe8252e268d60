import type { HTMLAttributes } from 'react';
import { withoutTurns } from '../../common/withoutTurns';
import { joinClasses } from './joinClasses';
import { Tooltip } from './Tooltip';
import './EllipsisText.css';

interface EllipsisTextProps extends HTMLAttributes<HTMLSpanElement> {
  /** Also what is drawn, unless there are children. */
  text: string;
}

const isCut = (element: Element) => element.scrollWidth > element.clientWidth;

/** One line of text. When it doesn't fit, the whole text is its tooltip. */
export const EllipsisText = ({ text, className, children, ...rest }: EllipsisTextProps) => {
  const shown = withoutTurns(text);
  return (
    <Tooltip text={shown} showIf={isCut}>
      <span {...rest} className={joinClasses('lu-ellipsis', className)}>
        {children ?? shown}
      </span>
    </Tooltip>
  );
};
