import { channels } from '../../bridge/channels';
import { type NotificationSettings, noProxy, type ProxySettings } from '../../common/settings';
import type { Shell } from '../../shell/types';
import { record, text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { tellPages } from '../bridge/tellPages';
import type { SessionProxy } from '../network/SessionProxy';
import type { SingleWindow } from '../windows/SingleWindow';
import type { SettingsStore } from './SettingsStore';
import { toProxy } from './toProxy';

interface SettingsHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  settings: SettingsStore;
  engines: { applyProxy(proxy: ProxySettings): void };
  sessionProxy: SessionProxy;
  settingsWindow: SingleWindow;
}

/** Serves the settings, and applies those that take effect at once. */
export function registerSettingsHandlers(needs: SettingsHandlerNeeds): void {
  const { shell, registry, settings, engines, sessionProxy, settingsWindow } = needs;
  const pages = { app: shell.app, registry };
  const own = channels.settings;

  registry.handle(own.openSettings, (_page, request) => {
    const { section } = Object(request);
    const query = section && typeof section === 'string' ? { section } : undefined;
    if (!settingsWindow.open(query) && query) settingsWindow.push(own.navigate, query.section);
  });

  // The desktop's settings can change it, too.
  registry.handle(own.getAutoStart, async () => ({ enabled: await shell.app.startsAtLogin() }));
  registry.handle(own.setAutoStart, (_page, value) =>
    shell.app.setStartsAtLogin(Boolean(Object(value).enable)),
  );

  registry.handle(own.getTheme, () => settings.getTheme());
  registry.handle(own.setTheme, (_page, theme) => {
    settings.setTheme(theme);
    // As it was sent: pages show any text that they don't know as the light theme.
    tellPages(pages, own.themeChanged, theme);
  });

  registry.handle(own.getLanguage, () => settings.getLanguage());
  registry.answerSync(own.getLanguageSync, () => settings.getLanguage());
  registry.handle(own.setLanguage, (_page, language) => {
    settings.setLanguage(language);
    tellPages(pages, own.languageChanged, settings.getLanguage());
  });

  registry.handle(own.getNotification, () => settings.getNotification());
  registry.handle(own.setNotification, (_page, notification) =>
    settings.setNotification(record(notification) as unknown as NotificationSettings),
  );

  registry.handle(own.getDownloadPath, () => settings.getDownloadPath());
  registry.handle(own.setDownloadPath, (_page, folder) => settings.setDownloadPath(text(folder)));
  registry.handle(own.getSkipDownloadSelection, () => settings.getSkipDownloadSelection());
  registry.handle(own.setSkipDownloadSelection, (_page, skip) =>
    settings.setSkipDownloadSelection(Boolean(skip)),
  );

  registry.handle(own.getProxy, () => settings.getProxy());
  registry.handle(own.setProxy, async (_page, value) => {
    const proxy = toProxy(value ?? noProxy);
    const before = settings.getProxy();
    // What the browser refuses isn't kept: it would fail again at every start.
    await sessionProxy.applySessionProxy(proxy);
    try {
      settings.setProxy(proxy);
    } catch (error) {
      await sessionProxy.applySessionProxy(before);
      throw error;
    }
    engines.applyProxy(proxy);
  });

  registry.handle(own.getDiskSortField, () => settings.getDiskSortField());
  registry.handle(own.setDiskSortField, (_page, field) => settings.setDiskSortField(Number(field)));
  registry.handle(own.getBigSurRelaunchOptions, () => settings.getBigSurRelaunchOptions());
  registry.handle(own.setBigSurRelaunchOptions, (_page, options) =>
    settings.setBigSurRelaunchOptions(text(options)),
  );
  registry.handle(own.deleteBigSurRelaunchOptions, () => settings.deleteBigSurRelaunchOptions());
}
