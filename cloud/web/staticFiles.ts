import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import path from 'node:path';
import type { Cloud } from '../Cloud';
import { lookFolder, pagesFolder } from '../ownFolders';
import { type Route, refuse } from '../route';

const pdfjs = path.dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));

const types: Record<string, string> = {
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.gif': 'image/gif',
  '.wasm': 'application/wasm',
};

/** What the pages of documents and those for visitors are made of. */
export const staticRoutes = ({ config }: Cloud, site: string): Route[] =>
  [
    { host: `doc.${config.webDomain}`, beginning: '/pages/', folder: pagesFolder },
    { host: `doc.${config.webDomain}`, beginning: '/pdfjs/', folder: pdfjs },
    { host: site, beginning: '/pages/', folder: pagesFolder },
    { host: site, beginning: '/look/', folder: lookFolder },
  ].map(({ host, beginning, folder }) => ({
    host,
    method: 'GET',
    path: `${beginning}*`,
    async run(request) {
      const name = request.after(beginning);
      const content = /^[\w-]+(\/[\w-]+)*(\.[\w-]+)+$/.test(name)
        ? await readFile(path.join(folder, name)).catch(() => undefined)
        : undefined;
      if (!content) return refuse(404, 'Not found');
      const type = types[path.extname(name)] ?? 'application/octet-stream';
      return { headers: { 'content-type': type, 'cache-control': 'max-age=3600' }, body: content };
    },
  }));
