import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { places, sticksIn } from './places';

test('bookmarked folders are among the places, as far as they are there', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'harbel-places-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(home, { recursive: true });
  });
  vi.stubEnv('HOME', home);
  vi.stubEnv('XDG_CONFIG_HOME', path.join(home, 'config'));
  for (const folder of ['Downloads', '我的 工作', 'Photos', 'config/gtk-3.0'])
    mkdirSync(path.join(home, folder), { recursive: true });
  const addresses = [
    `file://${home}/%E6%88%91%E7%9A%84%20%E5%B7%A5%E4%BD%9C`,
    `file://${home}/Photos Summer 2026`,
    `file://${home}/Downloads`,
    `file://${home}/gone`,
    // In the letters of another time.
    `file://${home}/%CE%D2`,
    'sftp://server/folder',
  ];
  writeFileSync(path.join(home, 'config/gtk-3.0/bookmarks'), addresses.join('\n'));
  const own = (await places()).filter(place => place.path.startsWith(home));
  expect(own).toEqual([
    { name: 'home', path: home },
    { name: 'downloads', path: path.join(home, 'Downloads') },
    { kind: 'bookmark', label: '我的 工作', path: path.join(home, '我的 工作') },
    { kind: 'bookmark', label: 'Summer 2026', path: path.join(home, 'Photos') },
  ]);
});

test('sticks are found among all that is mounted', () => {
  const mounts = [
    'proc /proc proc rw 0 0',
    '/dev/sda1 / ext4 rw 0 0',
    '/dev/sdb1 /media/ann/MY\\040STICK vfat rw 0 0',
    '/dev/sdc1 /run/media/ann/照片 exfat rw 0 0',
  ];
  expect(sticksIn(mounts.join('\n')).map(({ path }) => path)).toEqual([
    '/media/ann/MY STICK',
    '/run/media/ann/照片',
  ]);
});
