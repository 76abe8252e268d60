import { type ComponentType, useLayoutEffect, useState } from 'react';
import { currentLanguage } from '../foundation/i18n/i18n';
import { Mark, SegmentedSwitch, TabStrip } from '../kit';
import { Controls } from './Controls';
import { Fields } from './Fields';
import { Foundations } from './Foundations';
import { HostPanel } from './HostPanel';
import { Icons } from './Icons';
import { ListScreen } from './ListScreen';
import { NoteEditors } from './NoteEditors';
import { Overlays } from './Overlays';
import { SettingsScreen } from './SettingsScreen';
import { States } from './States';
import { sample } from './sample';
import { WizardScreen } from './WizardScreen';
import './gallery.css';

const sections = {
  foundations: { label: ['基础', 'Basics'], Section: Foundations },
  icons: { label: ['图标', 'Icons'], Section: Icons },
  controls: { label: ['控件', 'Controls'], Section: Controls },
  fields: { label: ['输入', 'Fields'], Section: Fields },
  states: { label: ['状态', 'States'], Section: States },
  overlays: { label: ['浮层', 'Overlays'], Section: Overlays },
  list: { label: ['列表', 'List'], Section: ListScreen },
  settings: { label: ['设置', 'Settings'], Section: SettingsScreen },
  notes: { label: ['笔记', 'Notes'], Section: NoteEditors },
  wizard: { label: ['向导', 'Wizard'], Section: WizardScreen },
  host: { label: ['主机', 'Host'], Section: HostPanel },
} satisfies Record<string, { label: [string, string]; Section: ComponentType }>;

type SectionKey = keyof typeof sections;

/** The address picks what is shown first: `#list?dark`, and `whole` for a picture of all there is to scroll. */
const [start = '', ...marks] = location.hash.slice(1).split(/[?&]/);

export function Gallery() {
  const [section, setSection] = useState<SectionKey>(
    start in sections ? (start as SectionKey) : 'foundations',
  );
  const [theme, setTheme] = useState<'light' | 'dark'>(marks.includes('dark') ? 'dark' : 'light');
  const { Section } = sections[section];
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = theme;
  }, [theme]);
  return (
    <div className={marks.includes('whole') ? 'gallery gallery--whole' : 'gallery'}>
      <header className="gallery__bar">
        <Mark />
        <TabStrip
          label={sample('展品', 'Exhibits')}
          items={Object.entries(sections).map(([key, { label }]) => ({
            key: key as SectionKey,
            label: sample(label[0], label[1]),
          }))}
          activeKey={section}
          onChange={setSection}
        />
        <SegmentedSwitch
          ariaLabel={sample('外观', 'Theme')}
          options={[
            { key: 'light', label: sample('浅色', 'Light') },
            { key: 'dark', label: sample('深色', 'Dark') },
          ]}
          value={theme}
          onChange={setTheme}
        />
      </header>
      <main className="gallery__sheet" key={currentLanguage()}>
        <Section />
      </main>
    </div>
  );
}
