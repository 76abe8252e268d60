import { withoutTurns } from '../../common/withoutTurns';
import { highlightKeyword } from './highlightKeyword';
import './MarkedText.css';

/** A text in which a keyword stands out. */
export const MarkedText = ({ text, keyword }: { text: string; keyword: string }) =>
  highlightKeyword(withoutTurns(text), keyword).map(({ text, isMarked }, index) =>
    isMarked ? (
      <mark key={index} className="lu-mark">
        {text}
      </mark>
    ) : (
      text
    ),
  );
