import { Tabs } from '@base-ui/react/tabs';
import type { ReactNode } from 'react';
import { Tooltip } from './Tooltip';
import './TabStrip.css';

interface TabStripProps<Key> {
  items: { key: Key; label: string; icon?: ReactNode; tip?: string; count?: number; disabled?: boolean }[];
  activeKey: Key;
  label: string;
  onChange: (key: Key) => void;
}

export const TabStrip = <Key extends string>({ items, activeKey, label, onChange }: TabStripProps<Key>) => (
  <Tabs.Root value={activeKey} onValueChange={key => onChange(key as Key)}>
    <Tabs.List className="lu-tabs" aria-label={label}>
      {items.map(({ key, label, icon, tip, count, disabled }) => {
        const text = count === undefined ? label : `${label} (${count})`;
        return (
          <Tooltip key={key} text={tip}>
            <Tabs.Tab className="lu-tabs__tab" value={key} disabled={disabled}>
              {icon}
              <span className="lu-tabs__text" data-text={text}>
                {text}
              </span>
            </Tabs.Tab>
          </Tooltip>
        );
      })}
    </Tabs.List>
  </Tabs.Root>
);
