// Brings up the client: installs what is missing, builds what changed, starts the local cloud beside it and ends
// that after the client. All arguments go to the client.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { installPackages, installPrograms, Missing } from './install.mjs';
import { startCloud } from './localCloud.mjs';

/** With this exit code the client asks to be started anew. */
const startAgain = 75;

const dist = fileURLToPath(new URL('../dist/', import.meta.url));
const args = process.argv.slice(2);

// A closed terminal must not keep the script from bringing everything down in order.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

/** A quit that comes before the client runs ends the start; later it is the client's. */
let client;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => (client ? client.kill(signal) : process.exit(0)));
}

try {
  process.exitCode = await start();
} catch (error) {
  if (!(error instanceof Missing)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}

async function start() {
  if (!args.includes('--headless') && !process.env.DISPLAY) {
    throw new Missing(
      'There is no display to open a window on. Start it from a desktop, or with --headless.',
    );
  }
  installPrograms(['chromium', 'xclip', 'gio', 'mpv', '7zz', 'pdftohtml'], {
    fonts: true,
    needed: ['chromium'],
  });
  installPackages();
  const { build } = await import('./build.mjs');
  await build();
  const cloud = await startCloud(path.join(dist, 'cloud/index.js'));
  try {
    let code = await runClient(args, cloud.port);
    // A link that started it has been opened.
    const others = args.filter(arg => !/^[\w-]+:\/\//.test(arg));
    while (code === startAgain) code = await runClient(others, cloud.port);
    return code;
  } finally {
    cloud.stop();
  }
}

/** The client shows it with its version. Not every copy of the source is a repository. */
function commit() {
  const { stdout } = spawnSync('git', ['rev-parse', 'HEAD'], { cwd: dist, encoding: 'utf8' });
  return (stdout ?? '').trim();
}

async function runClient(args, cloudPort) {
  const env = {
    NODE_ENV: 'production',
    ...process.env,
    VD_CLOUD_PORT: cloudPort,
    VD_START_AGAIN_CODE: String(startAgain),
    // A link that starts the client later brings up the local cloud too.
    VD_START_SCRIPT: fileURLToPath(import.meta.url),
    VD_COMMIT: commit(),
  };
  client = spawn(process.execPath, [path.join(dist, 'main/index.js'), ...args], { env, stdio: 'inherit' });
  const [code, signal] = await once(client, 'exit');
  client = undefined;
  return code ?? (signal ? 1 : 0);
}
