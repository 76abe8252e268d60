import { Tabs } from '@base-ui/react/tabs';
import type { ReactNode } from 'react';
import './TabStrip.css';

interface TabStripProps<Key> {
  items: { key: Key; label: string; icon?: ReactNode; count?: number; disabled?: boolean }[];
  activeKey: Key;
  label: string;
  onChange: (key: Key) => void;
}

export const TabStrip = <Key extends string>({ items, activeKey, label, onChange }: TabStripProps<Key>) => (
  <Tabs.Root value={activeKey} onValueChange={key => onChange(key as Key)}>
    <Tabs.List className="lu-tabs" aria-label={label}>
      {items.map(({ key, label, icon, count, disabled }) => {
        const text = count === undefined ? label : `${label} (${count})`;
        return (
          <Tabs.Tab key={key} className="lu-tabs__tab" value={key} disabled={disabled}>
            {icon}
            <span className="lu-tabs__text" data-text={text}>
              {text}
            </span>
          </Tabs.Tab>
        );
      })}
    </Tabs.List>
  </Tabs.Root>
);
