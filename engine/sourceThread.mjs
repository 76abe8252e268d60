// Node starts no thread or process from TypeScript by itself.
import { workerData } from 'node:worker_threads';
import { tsImport } from 'tsx/esm/api';

await tsImport(workerData ?? process.argv[2], import.meta.url);
