import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { onlineDocumentNames } from '../contents/onlineDocuments';
import { seedFolder } from '../ownFolders';
import type { BlobFolder } from '../store/BlobFolder';

const kinds = path.join(seedFolder, 'kinds');

/** One real file of every kind that the client opens in a way of its own. */
export const kindEntries = (blobs: BlobFolder) => [
  ...readdirSync(kinds).map(name => {
    const content = readFileSync(path.join(kinds, name));
    return { name, is_dir: 0 as const, sha: blobs.add(content), size: content.length };
  }),
  ...Object.entries(onlineDocumentNames).map(([doc_type, name]) => ({
    name,
    is_dir: 0 as const,
    doc_type,
    sha: blobs.add(''),
  })),
];
