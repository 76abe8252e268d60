import { expect, test } from 'vitest';
import { navKeyOfPath } from './navKeyOfPath';

test.each([
  ['', 'home'],
  ['/', 'home'],
  ['/files/all', 'files'],
  ['/files/favorite', 'files'],
  ['/files/shared', 'files'],
  ['/files/share', 'home'],
  ['/files/share-dir/a', 'home'],
  ['/files/note', 'home'],
  ['/safe-box', 'home'],
  ['/files/recycle', 'recycle'],
  ['/transfer/uploads', 'transfer'],
  ['/album', 'album'],
  ['/albums', 'home'],
  ['/search/a', ''],
  ['/searches', 'home'],
  ['/team', 'home'],
])('the path "%s" belongs to the entry "%s"', (path, key) => expect(navKeyOfPath(path)).toBe(key));
