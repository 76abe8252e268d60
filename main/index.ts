import { accessSync, constants, mkdirSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { bootstrap } from './bootstrap';
import { createHost } from './createHost';
import { createMainLogger, logSink } from './log/logger';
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
try {
  mkdirSync(userData, { recursive: true });
  accessSync(userData, constants.W_OK);
} catch {
  console.error(`Nothing can be written to ${userData}. Name another folder with --user-data-dir=DIR.`);
  process.exit(1);
}
const logFolder = path.join(userData, 'logs');
logSink.setFolder(logFolder);

const host = createHost({
  application: fileURLToPath(new URL('..', import.meta.url)),
  userData,
  logFolder,
  headless: values.headless,
  debuggingPort:
    values['remote-debugging-port'] === undefined ? undefined : Number(values['remote-debugging-port']),
});

bootstrap(host).catch(async error => {
  createMainLogger('main').error('bootstrap failed:', error);
  await logSink.flush();
  host.shell.app.exit(1);
});
