import { type ChildProcess, type ForkOptions, fork } from 'node:child_process';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';

/** Threads keep little: three times as much would pile up in each before it tidies. */
const resourceLimits = { maxYoungGenerationSizeMb: 16 };

/**
 * Starts a thread of this process. `script` is the address of its source, whose name ends with "Worker.ts". The
 * built client has it as a file beside its own; elsewhere the source itself runs.
 */
export function startThread(script: URL): Worker {
  const built = builtFrom(script);
  return built
    ? new Worker(built, { resourceLimits })
    : new Worker(sourceThread, { workerData: script.href, resourceLimits });
}

/** The same as a process, for work that only a kill can end. It ends with this one. */
export function startProcess(script: URL): ChildProcess {
  const built = builtFrom(script);
  const options: ForkOptions = { serialization: 'advanced', stdio: ['ignore', 'ignore', 'ignore', 'ipc'] };
  return built ? fork(built, [], options) : fork(sourceThread, [script.href], options);
}

const sourceThread = new URL('./sourceThread.mjs', import.meta.url);

function builtFrom(script: URL): URL | undefined {
  const name = /(\w+)\.ts$/.exec(script.pathname)![1];
  const built = new URL(`./${name}.js`, import.meta.url);
  return existsSync(fileURLToPath(built)) ? built : undefined;
}
