import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import type { Host } from './createHost';
import { FailedStart } from './lifecycle/FailedStart';
import { logSink } from './log/logger';
import { LogFiles } from './logExport/LogFiles';
import { Monitor } from './monitor/Monitor';
import { openShell, type ShellPlace } from './openShell';
import { prepareUserData } from './storage/prepareUserData';
import { Installation } from './update/updater/Installation';
import { userDataFolder } from './userDataFolder';

const { values } = parseArgs({
  options: {
    'user-data-dir': { type: 'string' },
    headless: { type: 'boolean', default: false },
    'remote-debugging-port': { type: 'string' },
  },
  allowPositionals: true,
});

const userData = path.resolve(values['user-data-dir'] ?? userDataFolder());
const logFolder = path.join(userData, 'logs');
const monitor = new Monitor();
const place: ShellPlace = {
  application: fileURLToPath(new URL('..', import.meta.url)),
  userData,
  headless: values.headless,
  debuggingPort:
    values['remote-debugging-port'] === undefined ? undefined : Number(values['remote-debugging-port']),
};
let host: Host | undefined;
const look: Parameters<typeof openShell>[1] = {
  language: () => host?.settings.getLanguage() ?? 'zh-CN',
  theme: () => host?.settings.getTheme() ?? 'light',
};
const failedStart = new FailedStart({
  userData,
  // The launcher takes an update back that doesn't start, and nobody has to read why.
  hasDisplay:
    !values.headless && Boolean(process.env.DISPLAY) && !Installation.of(place.application)?.isOnTrial,
  openShell: folder => openShell({ ...place, userData: folder, debuggingPort: undefined }, look),
  language: look.language,
});

monitor.installEarlyErrorCapture();
// A closed terminal takes no more lines.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

try {
  prepareUserData(userData);
  logSink.setFolder(logFolder, () => void new LogFiles(logFolder).cleanupOldLogs());
  const shell = openShell(place, look);
  const { app } = shell;
  app.startFailed.once(error => void failedStart.tell(error));
  let isQuitting = false;
  app.quitRequested.once(() => {
    isQuitting = true;
  });
  // The browser needs its time, in which everything else is loaded.
  await app.startBrowser();
  const [{ createHost }, { bootstrap }] = await Promise.all([import('./createHost'), import('./bootstrap')]);
  if (!isQuitting) {
    host = createHost({ ...place, shell, logFolder, monitor });
    await bootstrap(host);
  }
} catch (error) {
  await failedStart.tell(error);
}
