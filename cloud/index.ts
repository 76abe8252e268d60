import { homedir } from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { defaultCloudPort, makeConfig } from '../common/config';
import { runCloud } from './runCloud';
import { PortTakenError } from './server';

const { values } = parseArgs({ options: { port: { type: 'string' }, 'data-dir': { type: 'string' } } });
const dataHome = process.env.XDG_DATA_HOME || path.join(homedir(), '.local/share');

try {
  const { port, stop } = await runCloud({
    folder: values['data-dir'] ?? process.env.VD_CLOUD_DATA ?? path.join(dataHome, 'HarbelCloud'),
    port: Number(values.port ?? process.env.VD_CLOUD_PORT ?? defaultCloudPort),
    log: console.log,
  });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      stop();
      process.exit(0);
    });
  }
  console.log(`cloud ready ${makeConfig(port).siteAddress}`);
} catch (error) {
  if (!(error instanceof PortTakenError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
