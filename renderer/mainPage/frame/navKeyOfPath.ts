/** Paths, with everything below them, that don't belong where they seem to. The first that fits counts. */
const sections: [path: string, key: string][] = [
  ['/search', ''],
  ['/files/share-dir', 'home'],
  ['/files/share', 'home'],
  ['/files/note', 'home'],
  ['/safe-box', 'home'],
  ['/files/recycle', 'recycle'],
  ['/transfer', 'transfer'],
  ['/album', 'album'],
];

/** The side bar's entry of a page; empty when it has none. */
export function navKeyOfPath(path: string): string {
  const section = sections.find(([start]) => path === start || path.startsWith(`${start}/`));
  if (section) return section[1];
  return path.startsWith('/files') ? 'files' : 'home';
}
