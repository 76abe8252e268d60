import { joinClasses } from './joinClasses';
import './Tag.css';

interface TagProps {
  text: string;
  /** "lamp" is for memberships alone. */
  theme?: 'default' | 'accent' | 'lamp';
}

export const Tag = ({ text, theme = 'default' }: TagProps) => (
  <span className={joinClasses('lu-tag', theme !== 'default' && `lu-tag--${theme}`)}>{text}</span>
);
