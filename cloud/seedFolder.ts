import path from 'node:path';

/** The files that the cloud brings along. Beside this file, as built and as written. */
export const seedFolder = path.join(import.meta.dirname, 'seed');
