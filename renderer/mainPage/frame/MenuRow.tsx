import type { ComponentProps } from 'react';
import { type IconId, KitIcon } from '../../kit';
import './MenuRow.css';

interface MenuRowProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: IconId;
  label: string;
  /** Stands at the row's end. */
  extra?: string;
}

/** A row in one of the frame's panels. Without an action it only tells something. */
export function MenuRow({ icon, label, extra, ...button }: MenuRowProps) {
  const content = (
    <>
      <KitIcon id={icon} size={16} />
      <span className="menu-row__label">{label}</span>
      {extra && <span className="menu-row__extra">{extra}</span>}
    </>
  );
  if (!button.onClick) return <div className="menu-row">{content}</div>;
  return (
    <button type="button" {...button} className="menu-row">
      {content}
    </button>
  );
}
