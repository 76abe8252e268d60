import { homedir } from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { defaultCloudPort, makeConfig } from '../common/config';
import { CannotStart } from './CannotStart';
import { printTogether } from './printTogether';
import { runCloud } from './runCloud';

const { values } = parseArgs({ options: { port: { type: 'string' }, 'data-dir': { type: 'string' } } });
const dataHome = process.env.XDG_DATA_HOME || path.join(homedir(), '.local/share');
const folder = values['data-dir'] ?? process.env.VD_CLOUD_DATA ?? path.join(dataHome, 'HarbelCloud');

try {
  const { port, stop } = await runCloud({
    folder,
    port: Number(values.port ?? process.env.VD_CLOUD_PORT ?? defaultCloudPort),
    log: printTogether(),
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      stop();
      process.exit(0);
    });
  }
  console.log(`cloud ready ${makeConfig(port).siteAddress}`);
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  if (error instanceof CannotStart) console.error(message);
  // The system and the database name what is wrong with a file.
  else if (code) console.error(`${message}. Mend this, or move ${folder} away to begin with a new cloud.`);
  else throw error;
  process.exit(1);
}
