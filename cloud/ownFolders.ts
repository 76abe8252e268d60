import path from 'node:path';

// Beside this file, as built and as written.

/** The files that the cloud brings along for accounts. */
export const seedFolder = path.join(import.meta.dirname, 'seed');

/** Scripts and styles of its larger pages. */
export const pagesFolder = path.join(import.meta.dirname, 'pages');

/** Colours and sizes that all of the product shares. */
export const lookFolder = path.join(import.meta.dirname, '../resources/look');
