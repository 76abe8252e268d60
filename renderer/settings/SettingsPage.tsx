import { PrivacySettings } from '../safebox/settings/PrivacySettings';
import './SettingsPage.css';

export const SettingsPage = () => (
  <main className="settings">
    <PrivacySettings />
  </main>
);
