import { joinClasses } from './joinClasses';
import './Badge.css';

/** A number of things that wait, or a mark that something is wrong. */
export const Badge = ({ count }: { count: number | '!' }) => (
  <span className={joinClasses('lu-badge', count === '!' && 'lu-badge--alert')}>
    {typeof count === 'number' && count > 99 ? '99+' : count}
  </span>
);
