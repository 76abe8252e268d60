import { translate } from '../foundation/i18n/i18n';

export const sections = () =>
  [
    { key: 'general', icon: 'sliders', label: translate('常规设置') },
    { key: 'transfer', icon: 'transfer', label: translate('传输设置') },
    { key: 'privacy', icon: 'shield', label: translate('隐私设置') },
    { key: 'shortcut', icon: 'keyboard', label: translate('快捷方式') },
    { key: 'update', icon: 'refresh', label: translate('检查更新') },
    { key: 'about', icon: 'info-circle', label: translate('关于Harbel') },
  ] as const;

export type SettingsSection = ReturnType<typeof sections>[number]['key'];

export const isSettingsSection = (value: unknown): value is SettingsSection =>
  sections().some(({ key }) => key === value);

/** The one that the page's address names. */
export function initialSection(query: string): SettingsSection {
  const section = new URLSearchParams(query).get('section');
  return isSettingsSection(section) ? section : 'general';
}
