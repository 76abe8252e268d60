import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';

/**
 * Starts a thread of this process. `script` is the address of its source, whose name ends with "Worker.ts". The
 * built client has it as a file beside its own; elsewhere the source itself runs.
 */
export function startThread(script: URL): Worker {
  const name = /(\w+)\.ts$/.exec(script.pathname)![1];
  const built = new URL(`./${name}.js`, import.meta.url);
  if (existsSync(fileURLToPath(built))) return new Worker(built);
  return new Worker(new URL('./sourceThread.mjs', import.meta.url), { workerData: script.href });
}
