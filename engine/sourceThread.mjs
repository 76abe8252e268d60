// Node starts no thread or process from TypeScript by itself.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { workerData } from 'node:worker_threads';

const script = workerData ?? process.argv[2];
const { BUILT_THREADS } = process.env;
if (BUILT_THREADS) {
  // A test run has built them all at its start.
  await import(pathToFileURL(path.join(BUILT_THREADS, `${path.basename(script, '.ts')}.js`)));
} else {
  const { tsImport } = await import('tsx/esm/api');
  await tsImport(script, import.meta.url);
}
