import path from 'node:path';
import { createShell } from '../shell/createShell';
import type { Shell, ShellOptions } from '../shell/types';
import { config } from './config';
import { createMainLogger } from './log/logger';
import { Installation } from './update/updater/Installation';
import { userDataFolder } from './userDataFolder';

export interface ShellPlace {
  /** The folder of the built application. */
  application: string;
  userData: string;
  headless: boolean;
  debuggingPort?: number;
}

/** Other arguments are for one run: with a debugging port at each login, any program could drive the client. */
const startCommand = (userData: string) => [
  ...(process.env.VD_LAUNCHER
    ? [process.env.VD_LAUNCHER]
    : [process.execPath, process.env.VD_START_SCRIPT ?? process.argv[1] ?? '']),
  ...(userData === userDataFolder() ? [] : [`--user-data-dir=${userData}`]),
];

/** Which build of the client lies there. */
export function buildOf(application: string) {
  const installation = Installation.of(application);
  const { version = __APP_VERSION__, commit = config.commit } = installation?.running ?? {};
  return { installation, version, config: { ...config, commit } };
}

/** The desktop layer, with all that has to be set before its browser starts. */
export function openShell(
  { application, userData, headless, debuggingPort }: ShellPlace,
  look: Pick<ShellOptions, 'language' | 'theme'>,
): Shell {
  const { version, config } = buildOf(application);
  const shell = createShell({
    name: 'Harbel',
    version,
    userData,
    pagesFolder: path.join(application, 'renderer'),
    pageScript: path.join(application, 'bridge/pageScript.js'),
    pageGlobals: { vdBuild: config, vdAppVersion: version },
    shellPages: path.join(application, 'shell'),
    startCommand: startCommand(userData),
    icon: iconOf(application),
    ...look,
    headless,
    debuggingPort,
    log: createMainLogger('shell'),
  });
  // Programs that the client starts must not get the options of its own runtime.
  delete process.env.NODE_OPTIONS;
  const { app } = shell;
  app.appendSwitch('disable-features', 'Autofill,AutofillServerCommunication');
  app.appendSwitch('log-level', '3');
  app.appendSwitch('disk-cache-size', String(512 * 1024 * 1024));
  app.useLightSystemTheme();
  return shell;
}

export const iconOf = (application: string) => path.join(application, 'resources/icon.png');
