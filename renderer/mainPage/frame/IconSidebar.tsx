import { type IconSidebarEntry, IconSidebarItem } from './IconSidebarItem';
import './IconSidebar.css';

interface IconSidebarProps {
  items: IconSidebarEntry[];
  bottomItems: IconSidebarEntry[];
  /** Empty for none. */
  activeKey: string;
  onChange: (key: string) => void;
}

export const IconSidebar = ({ items, bottomItems, ...choice }: IconSidebarProps) => (
  <nav className="icon-sidebar">
    {items.map(entry => (
      <IconSidebarItem key={entry.key} entry={entry} {...choice} />
    ))}
    <span className="icon-sidebar__space" />
    {bottomItems.map(entry => (
      <IconSidebarItem key={entry.key} entry={entry} {...choice} />
    ))}
  </nav>
);
