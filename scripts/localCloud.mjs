import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { homedir } from 'node:os';
import path from 'node:path';
import { Missing } from './install.mjs';

const lookAgainMs = 1000;

/**
 * Brings up the local cloud beside a client and answers its port and how to end it; with this process it ends in any
 * case. A cloud that runs already is used, whatever its port. Whenever the one in use is gone, one of our own takes its
 * place.
 */
export async function startCloud(program) {
  const dataHome = process.env.XDG_DATA_HOME || path.join(homedir(), '.local/share');
  const env = { VD_CLOUD_DATA: path.join(dataHome, 'HarbelCloud'), ...process.env };
  let cloud;
  let isOver = false;

  const start = async () => {
    // In a process group of its own: Ctrl+C in the terminal must not take the cloud from a client that still saves.
    cloud = spawn(process.execPath, [program], { env, detached: true, stdio: ['ignore', 'pipe', 'inherit'] });
    const ended = once(cloud, 'exit');
    const ready = new Promise(resolve => {
      let text = '';
      cloud.stdout.on('data', data => {
        process.stdout.write(data);
        if (!text.includes('cloud ready')) text += data;
        const port = /cloud ready \S+:(\d+)/.exec(text)?.[1];
        if (port) resolve(Number(port));
      });
    });
    const port = await Promise.race([ready, ended.then(() => undefined)]);
    if (port === undefined) throw new Missing('The local cloud did not start: see above.');
    env.VD_CLOUD_PORT = String(port);
    void ended.then(() => replaceWhenGone(port));
  };

  const replaceWhenGone = port => {
    if (isOver) return;
    const socket = connect(port, '127.0.0.1', () => socket.destroy());
    socket.on('error', () => start().catch(error => console.error(error.message)));
    socket.on('close', failed => failed || setTimeout(replaceWhenGone, lookAgainMs, port).unref());
  };

  const stop = () => {
    isOver = true;
    cloud.kill();
  };
  process.once('exit', stop);
  await start();
  return { port: env.VD_CLOUD_PORT, stop };
}
