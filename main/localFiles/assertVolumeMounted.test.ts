import { expect, test } from 'vitest';
import { assertVolumeMounted } from './assertVolumeMounted';

const folders: Record<string, { dev: number; isDirectory(): boolean }> = {
  '/Volumes': { dev: 1, isDirectory: () => true },
  '/Volumes/left behind': { dev: 1, isDirectory: () => true },
  '/Volumes/disk': { dev: 2, isDirectory: () => true },
};

test.each([
  { target: '/Volumes/disk/films', isMounted: true },
  { target: '/Volumes/left behind/films', isMounted: false },
  { target: '/Volumes/disk/../gone/films', isMounted: false },
  { target: '/Users/me/Downloads', isMounted: true },
])('a download to $target may start: $isMounted', ({ target, isMounted }) => {
  const check = () => assertVolumeMounted(target, 'darwin', folder => folders[folder]);
  if (isMounted) check();
  else expect(check).toThrow('原下载磁盘未挂载，请连接后重试');
});
