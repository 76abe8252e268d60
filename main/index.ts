import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { bootstrap } from './bootstrap';
import { createHost, type Host, type HostOptions } from './createHost';
import { FailedStart } from './lifecycle/FailedStart';
import { logSink } from './log/logger';
import { LogFiles } from './logExport/LogFiles';
import { Monitor } from './monitor/Monitor';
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
const options: HostOptions = {
  monitor,
  application: fileURLToPath(new URL('..', import.meta.url)),
  userData,
  logFolder,
  headless: values.headless,
  debuggingPort:
    values['remote-debugging-port'] === undefined ? undefined : Number(values['remote-debugging-port']),
};
let host: Host | undefined;
const failedStart = new FailedStart({
  userData,
  // The launcher takes an update back that doesn't start, and nobody has to read why.
  hasDisplay:
    !values.headless && Boolean(process.env.DISPLAY) && !Installation.of(options.application)?.isOnTrial,
  openShell: folder => createHost({ ...options, userData: folder, debuggingPort: undefined }).shell,
  language: () => host?.settings.getLanguage() ?? 'zh-CN',
});

monitor.installEarlyErrorCapture();
// A closed terminal takes no more lines.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

try {
  prepareUserData(userData);
  logSink.setFolder(logFolder, () => void new LogFiles(logFolder).cleanupOldLogs());
  host = createHost(options);
  host.shell.app.startFailed.once(error => void failedStart.tell(error));
  await bootstrap(host);
} catch (error) {
  await failedStart.tell(error);
}
