// Behind `npm run netlab`, which builds first.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { TestNetwork } from './TestNetwork';

const args = process.argv.slice(2);
const takeOption = (name: string) => (args[0]?.startsWith(`--${name}`) ? args.shift() : undefined);
const line = takeOption('line=')?.slice('--line='.length);
const table = fileURLToPath(new URL('table.ts', import.meta.url));
const isTable = takeOption('table') !== undefined;
if (isTable) args.unshift('npx', 'tsx', table);

if (!args.length || !TestNetwork.isPossible()) {
  console.error(
    args.length
      ? 'No network can be made here: it takes root, and the right to make namespaces.'
      : 'Say which command to run there.',
  );
  process.exit(1);
}

// The command ends by them in order, and this after it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});

const { network, stop } = await TestNetwork.start({ line, hasWire: isTable });
const home = mkdtempSync(path.join(tmpdir(), 'harbel-home-'));
try {
  network.trustIssuer(home);
  const { XDG_CONFIG_HOME, XDG_DATA_HOME, XDG_CACHE_HOME, ...env } = process.env;
  const display = { XAUTHORITY: env.XAUTHORITY ?? path.join(homedir(), '.Xauthority') };
  const [command, ...rest] = network.commandIn('home', args);
  const child = spawn(command!, rest, {
    stdio: 'inherit',
    env: { ...env, ...display, ...network.env, HOME: home },
  });
  const [code] = await once(child, 'exit');
  process.exitCode = code ?? 1;
} finally {
  await stop();
  rmSync(home, { recursive: true, force: true, maxRetries: 10 });
}
