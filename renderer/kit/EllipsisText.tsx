import type { HTMLAttributes } from 'react';
import { withoutTurns } from '../../common/withoutTurns';
import { joinClasses } from './joinClasses';
import { Tooltip } from './Tooltip';
import './EllipsisText.css';

interface EllipsisTextProps extends HTMLAttributes<HTMLSpanElement> {
  /** Also what is drawn, unless there are children. */
  text: string;
  /** For a sentence: it has two lines. */
  isLong?: boolean;
}

/** Signs may stand out of their line by a few points. */
const isCut = ({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element) =>
  scrollWidth > clientWidth || scrollHeight > clientHeight + 8;

/** One line of text. When it doesn't fit, the whole text is its tooltip. */
export const EllipsisText = ({ text, isLong, className, children, ...rest }: EllipsisTextProps) => {
  const shown = withoutTurns(text);
  return (
    <Tooltip text={shown} showIf={isCut}>
      <span {...rest} className={joinClasses('lu-ellipsis', isLong && 'lu-ellipsis--long', className)}>
        {children ?? shown}
      </span>
    </Tooltip>
  );
};
