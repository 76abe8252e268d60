import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Place } from '../../dialogMessages';
import { isFolder } from './folders';
import { configFolder, userFolder } from './userFolder';

/** The folders that people keep things in, as far as they are there. */
export async function places(): Promise<Place[]> {
  const all: Place[] = [
    { name: 'home', path: userFolder('home') },
    { name: 'desktop', path: userFolder('desktop') },
    { name: 'documents', path: userFolder('documents') },
    { name: 'downloads', path: userFolder('downloads') },
    { name: 'pictures', path: userFolder('pictures') },
    ...bookmarksIn(await textOf(path.join(configFolder(), 'gtk-3.0/bookmarks'))),
    ...sticksIn(await textOf('/proc/self/mounts')),
    { name: 'computer', path: '/' },
  ];
  const areThere = await Promise.all(all.map(place => isFolder(place.path)));
  // A folder that isn't set up is often named as the home folder.
  return all.filter(
    (place, index) => areThere[index] && all.findIndex(other => other.path === place.path) === index,
  );
}

/** What people have dragged beside the list of their file manager: an address a line, and perhaps a name. */
function bookmarksIn(text: string): Place[] {
  return text.split('\n').flatMap(line => {
    const [, address = '', label] = /^(file:\/\/\/\S*)(?: (.+))?$/.exec(line) ?? [];
    try {
      const folder = fileURLToPath(address);
      return [{ kind: 'bookmark', label: label ?? path.basename(folder), path: folder }];
    } catch {
      return []; // no address, or one whose letters nobody can read
    }
  });
}

/** Desktops mount there what somebody plugs in. */
export function sticksIn(mounts: string): Place[] {
  return mounts.split('\n').flatMap(line => {
    const place = line
      .split(' ')[1]
      ?.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(parseInt(code, 8)));
    return place && /^(\/run)?\/media\//.test(place)
      ? [{ kind: 'stick', label: path.basename(place), path: place }]
      : [];
  });
}

const textOf = (file: string) => readFile(file, 'utf8').catch(() => '');
