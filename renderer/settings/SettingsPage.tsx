import { useEffect, useState } from 'react';
import { channels } from '../../bridge/channels';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { KitIcon, Loading } from '../kit';
import { PrivacySettings } from '../safebox/settings/PrivacySettings';
import { beaconClientSettingShow } from '../telemetry/usageBeacon';
import { AboutSection } from './AboutSection';
import { GeneralSection } from './GeneralSection';
import { useHostSettings } from './hostSettings';
import { ShortcutSection } from './ShortcutSection';
import { initialSection, isSettingsSection, type SettingsSection, sections } from './sections';
import { TitleBar } from './TitleBar';
import { TransferSection } from './TransferSection';
import { UpdateSection } from './UpdateSection';
import '../kit/moored.css';
import './SettingsPage.css';

export function SettingsPage() {
  const { ipc } = usePlatform();
  const settings = useHostSettings();
  const [section, setSection] = useState(() => initialSection(location.search));
  /** Other windows lead here anew, whatever dialog is open. */
  const [visit, setVisit] = useState(0);

  useEffect(beaconClientSettingShow, []);
  useEffect(
    () =>
      ipc.on(channels.settings.navigate, wanted => {
        if (!isSettingsSection(wanted)) return;
        setSection(wanted);
        setVisit(before => before + 1);
      }),
    [ipc],
  );

  if (!settings.isLoaded) return <Loading text={translate('加载中...')} delay={300} />;
  return (
    <div className="settings">
      <TitleBar />
      <nav className="settings__sections" aria-label={translate('设置')}>
        {sections().map(({ key, icon, label }) => (
          <button
            key={key}
            type="button"
            className="lu-moored settings__entry"
            aria-current={key === section ? 'page' : undefined}
            onClick={() => setSection(key)}
          >
            <KitIcon id={icon} size={16} />
            <span className="settings__label">{label}</span>
          </button>
        ))}
      </nav>
      {/* Each section begins at its top. */}
      <main key={`${section} ${visit}`} className="vd-settings-content">
        {drawSection(section, settings)}
      </main>
    </div>
  );
}

function drawSection(section: SettingsSection, settings: ReturnType<typeof useHostSettings>) {
  switch (section) {
    case 'general':
      return <GeneralSection {...settings} />;
    case 'transfer':
      return <TransferSection {...settings} />;
    case 'privacy':
      return <PrivacySettings />;
    case 'shortcut':
      return <ShortcutSection />;
    case 'update':
      return <UpdateSection autoUpdate={settings.autoUpdate} />;
    case 'about':
      return <AboutSection />;
  }
}
