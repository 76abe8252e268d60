import type { ReactNode } from 'react';
import { Tag } from './Tag';
import './SettingRow.css';

interface SettingRowProps {
  title: string;
  /** What it does, or how it stands. */
  hint?: string;
  /** A state that is worth a word. */
  tag?: string;
  /** The controls that change it. */
  children?: ReactNode;
}

/** One thing of a list of settings. */
export const SettingRow = ({ title, hint, tag, children }: SettingRowProps) => (
  <div className="lu-setting">
    <div className="lu-setting__text">
      <div className="lu-setting__title">
        {title}
        {tag && <Tag text={tag} theme="accent" />}
      </div>
      {hint && <div className="lu-setting__hint">{hint}</div>}
    </div>
    {children}
  </div>
);
