import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { Application } from './chromium/application';
import { Bus } from './chromium/bus';
import { LinuxDesktop } from './chromium/desktop/desktop';
import { DesktopEntries } from './chromium/desktop/desktopEntries';
import { DesktopSession } from './chromium/desktop/desktopSession';
import { PageDialogs } from './chromium/desktop/dialogs';
import { DesktopSystem } from './chromium/desktop/system';
import { userFolder } from './chromium/desktop/userFolder';
import { Engine } from './chromium/engine';
import { Extension } from './chromium/extension';
import { InstanceLock } from './chromium/instanceLock';
import { Keys } from './chromium/keys';
import { Menus } from './chromium/menus';
import { FetchDispatcher } from './chromium/network/fetch';
import { BrowserSession } from './chromium/network/session';
import { Windows } from './chromium/windows';
import type { Shell, ShellOptions } from './types';

/** Makes the desktop layer. Nothing runs before the application takes its lock. */
export function createShell(options: ShellOptions): Shell {
  const { name, userData, headless, log } = options;
  mkdirSync(userData, { recursive: true });
  const addressOf = (folder: string) => `${pathToFileURL(path.resolve(folder)).href}/`;
  const pagesFolder = addressOf(options.pagesFolder);
  const shellPages = addressOf(options.shellPages);

  const extension = new Extension(path.join(options.shellPages, 'extension'));
  const fetch = new FetchDispatcher(log);
  const keys = new Keys();
  const engine = new Engine({ options, pagesFolder, shellPages, fetch, extension, keys });
  const busPackage = engine.started.promise.then(() => import('dbus-next'));
  const connectBus = () =>
    new Bus({ name: 'session', open: async () => (await busPackage).sessionBus(), log });
  const bus = connectBus();
  const windows = new Windows(
    {
      engine,
      shellPages,
      pagesFolder,
      log,
    },
    headless,
  );
  const session = new BrowserSession({ extension, fetch });
  const system = new DesktopSystem({
    name,
    extension,
    systemBus: new Bus({ name: 'system', open: async () => (await busPackage).systemBus(), log }),
    pointer: () => engine.pointer(),
    log,
  });
  system.resumed.on(() => session.forgetRoutes());
  return {
    app: new Application({
      options,
      engine,
      windows,
      lock: new InstanceLock(path.join(userData, 'browser'), log),
      entries: new DesktopEntries({
        id: name.toLowerCase(),
        name,
        command: options.startCommand,
        icon: options.icon,
      }),
      // XFCE takes a client for gone as soon as its connection gives up a name, as that of the tray does.
      session: new DesktopSession({ id: name.toLowerCase(), sessionBus: connectBus(), log }),
      downloads: userFolder('downloads'),
    }),
    windows,
    session,
    dialogs: new PageDialogs({ ...options, windows, shellPages }),
    menus: new Menus({
      name,
      sessionBus: bus,
      extension,
      setAccelerators: list => keys.setAccelerators(list),
      log,
    }),
    desktop: new LinuxDesktop({
      extension,
      sessionBus: bus,
      log,
    }),
    system,
  };
}
