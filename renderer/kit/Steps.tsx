import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import './Steps.css';

interface StepsProps {
  items: string[];
  /** The position of the step that is being done. */
  current: number;
}

export const Steps = ({ items, current }: StepsProps) => (
  <ol className="lu-steps">
    {items.map((text, position) => {
      const done = position < current;
      return (
        <li
          key={text}
          className={joinClasses('lu-steps__step', done && 'lu-steps__step--done')}
          aria-current={position === current ? 'step' : undefined}
        >
          <span className="lu-steps__mark">{done ? <KitIcon id="check" size={16} /> : position + 1}</span>
          <span className="lu-steps__text">{text}</span>
        </li>
      );
    })}
  </ol>
);
