import type { ReactNode } from 'react';
import { EllipsisText } from './EllipsisText';
import { Tag } from './Tag';
import './SettingRow.css';

interface SettingRowProps {
  title: string;
  /** What it does, or how it stands. */
  hint?: string;
  /** The hint is a path or a name of any length. */
  cutsHint?: boolean;
  /** A state that is worth a word. */
  tag?: string;
  /** The controls that change it. */
  children?: ReactNode;
  /** Further controls, over the whole width. */
  below?: ReactNode;
}

/** One thing of a list of settings. */
export const SettingRow = ({ title, hint, cutsHint, tag, children, below }: SettingRowProps) => (
  // Two rows may have the same button.
  // biome-ignore lint/a11y/useSemanticElements: a fieldset has a look of its own
  <div className="lu-setting" role="group" aria-label={title}>
    <div className="lu-setting__line">
      <div className="lu-setting__text">
        <div className="lu-setting__title">
          {title}
          {tag && <Tag text={tag} theme="accent" />}
        </div>
        {hint && <div className="lu-setting__hint">{cutsHint ? <EllipsisText text={hint} /> : hint}</div>}
      </div>
      {children}
    </div>
    {below}
  </div>
);
