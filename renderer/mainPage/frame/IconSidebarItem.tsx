import type { Ref } from 'react';
import { Badge, type IconId, KitIcon } from '../../kit';
import '../../kit/moored.css';
import './IconSidebarItem.css';

export interface IconSidebarEntry {
  key: string;
  icon: IconId;
  label: string;
  badge?: number | '!';
  /** For a menu that hangs on the entry. */
  ref?: Ref<HTMLButtonElement>;
}

interface IconSidebarItemProps {
  entry: IconSidebarEntry;
  activeKey: string;
  onChange: (key: string) => void;
}

export const IconSidebarItem = ({ entry, activeKey, onChange }: IconSidebarItemProps) => (
  <button
    type="button"
    ref={entry.ref}
    id={`hb-icon-sidebar-item-${entry.key}`}
    className="lu-moored side-entry"
    aria-current={entry.key === activeKey ? 'page' : undefined}
    onClick={() => onChange(entry.key)}
  >
    <span className="side-entry__icon">
      <KitIcon id={entry.icon} size={20} />
      {entry.badge && <Badge count={entry.badge} />}
    </span>
    <span className="side-entry__label">{entry.label}</span>
  </button>
);
