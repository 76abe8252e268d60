import { hash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

/** What lies below a folder: the SHA-1 of each file by its path, and an empty text for each folder. */
export type Tree = Record<string, string>;

export function treeOfDisk(folder: string): Tree {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return Object.fromEntries(
    entries.map(entry => {
      const file = path.join(entry.parentPath, entry.name);
      const content = entry.isFile() ? hash('sha1', readFileSync(file)) : '';
      return [path.relative(folder, file), content];
    }),
  );
}

const isWithin = (file: string, top: string) => file === top || file.startsWith(`${top}/`);

/** The file or folder of this name with all that it holds. */
export const partOf = (tree: Tree, top: string): Tree =>
  Object.fromEntries(Object.entries(tree).filter(([file]) => isWithin(file, top)));

export function take(tree: Tree, top: string): Tree {
  const part = partOf(tree, top);
  for (const file of Object.keys(part)) delete tree[file];
  return part;
}

export const renamed = (part: Tree, top: string, name: string): Tree =>
  Object.fromEntries(Object.entries(part).map(([file, content]) => [name + file.slice(top.length), content]));
