import { spawnSync } from 'node:child_process';
import { generateKeyPairSync, randomBytes } from 'node:crypto';
import {
  appendFileSync,
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { UpdatePolicy } from '../common/updatePolicy';
import type { Release } from '../main/update/updater/releaseManifest';
import { installRelease } from '../packaging/installRelease';
import { hasSmallDisk, SmallDisk } from './SmallDisk';
import { TrialDesk } from './updates/TrialDesk';

let desk: TrialDesk;
beforeAll(async () => {
  desk = await TrialDesk.open();
});
beforeEach(() => desk.reset());
afterAll(() => desk?.close());

const versions = () => readdirSync(path.join(desk.home, 'versions')).sort();
const packages = () => readdirSync(path.join(desk.userData, 'updates'));
const change = (policy: Partial<UpdatePolicy>) => desk.client.control('PUT', 'update-policy', policy);

test('an update takes the place of the running version, and its launcher that of the old one', async () => {
  const launcher = path.join(desk.home, 'harbel');
  appendFileSync(launcher, '# as of old');
  await desk.offer(97);
  const client = desk.start('check download install');
  await client.prints(/1\.0\.0\.97 rests, idle/);
  expect(versions()).toEqual(['1.0.0.96', '1.0.0.97']);
  expect(desk.exists(desk.home, 'fallback')).toBe(false);
  expect(packages()).toEqual([]);
  expect(readFileSync(launcher, 'utf8')).not.toContain('as of old');
  await client.kill();
  await desk.start().prints(/1\.0\.0\.97 rests/);
});

test('a version stays as long as another client runs from it', async () => {
  const other = desk.start('', { TRIAL_DATA: path.join(desk.folder, 'other') });
  await other.prints(/1\.0\.0\.96 rests/);
  for (const build of [97, 108]) {
    await desk.offer(build);
    const client = desk.start('check download install');
    await client.prints(new RegExp(`0\\.${build} rests`));
    await client.kill();
  }
  expect(versions()).toEqual(['1.0.0.108', '1.0.0.96', '1.0.0.97']);
  await other.kill();
  await desk.start().prints(/1\.0\.0\.108 rests/);
  expect(versions()).toEqual(['1.0.0.108', '1.0.0.97']);
});

test('whatever somebody does to the feed, nothing gets ready that was not signed and promised', async () => {
  const spoil = (release: Release) => {
    const file = path.join(desk.served(97), release.file);
    const content = readFileSync(file);
    content[1000]! ^= 1;
    writeFileSync(file, content);
  };
  const stranger = generateKeyPairSync('ed25519').privateKey;
  for (const { does, says, asksForPackage = false } of [
    { does: spoil, says: /download fails: 安装包与更新清单不符/, asksForPackage: true },
    {
      does: async () => {
        const { sha256 } = await desk.pack(97, { key: stranger, behaviour: 'throws' });
        desk.replaceServed(97, 97);
        await change({ packageSha256: sha256 });
      },
      says: /download fails: 更新清单签名无效/,
    },
    {
      does: async () => {
        await desk.pack(95);
        desk.replaceServed(97, 95);
      },
      says: /download fails: 未发现可下载的更新包/,
    },
    {
      does: () => change({ packageSha256: 'a'.repeat(64) }),
      says: /install fails: 安装包尚未完成校验/,
      asksForPackage: true,
    },
    {
      does: () => change({ updateManifestUrl: 'https://192.168.0.1/latest.yml' }),
      says: /download fails: 更新源指向内网或回环地址，已拒绝：192\.168\.0\.1/,
    },
    {
      does: () => change({ updateManifestUrl: `http://evil.localhost:${desk.cloud.port}/latest.yml` }),
      says: /download fails: 更新源域名不在白名单内/,
    },
    {
      does: () => desk.resign(97, { unpackedSize: 2 ** 50 }),
      says: /download fails: 磁盘空间不足，无法更新/,
    },
    { does: () => desk.resign(97, { arch: 'other' }), says: /download fails: 未发现可下载的更新包/ },
  ]) {
    await desk.reset();
    await does(await desk.offer(97));
    const client = desk.start('check download install');
    await client.prints(says);
    await client.prints(/1\.0\.0\.96 rests, (error|not-available|idle)/);
    expect((await desk.parts()).length > 0, String(says)).toBe(asksForPackage);
    await client.kill();
  }
});

test('an update comes by itself only while people want that', async () => {
  await desk.offer(97);
  await desk.start('look').prints(/rests, checking/);
  await desk.start('look', { TRIAL_ASKS_FOR_UPDATES: 'yes' }).prints(/rests, idle/);
});

test('an update that was withdrawn since the last check is not fetched', async () => {
  await desk.offer(97);
  await change({ rollout: 0 });
  const first = { match: { path: '/update-service/' }, times: 1, fields: { rollout: 100 } };
  await desk.client.control('PUT', 'faults', [first]);
  const client = desk.start('check check download');
  await client.prints(/"hasUpdate":true[\s\S]*"hasUpdate":false[\s\S]*download fails: 无可用的更新下载地址/);
});

test('a download that broke off goes on where it stopped, and a spoilt one begins anew', async () => {
  const { size, file } = await desk.offer(97);
  const half = Math.floor(size / 2);
  const updates = path.join(desk.userData, 'updates');
  const { sha256 } = JSON.parse(
    JSON.parse(readFileSync(path.join(desk.served(97), 'latest-linux.yml'), 'utf8')).release,
  );
  for (const content of [
    readFileSync(path.join(desk.served(97), file)).subarray(0, half),
    Buffer.alloc(half),
  ]) {
    mkdirSync(updates, { recursive: true });
    writeFileSync(path.join(updates, `${sha256}.part`), content);
    await desk.client.control('POST', 'reset');
    const client = desk.start('check download');
    await client.prints(/rests/);
    expect((await desk.parts())[0]!.range).toMatch(new RegExp(`^bytes=${half}-`));
    await client.kill();
  }
  const client = desk.start('check download install');
  await client.prints(/1\.0\.0\.97 rests/);
});

test('checks and a click at once share one download', async () => {
  await desk.offer(97);
  const client = desk.start('all');
  await client.prints(/1\.0\.0\.96 rests, ready-to-install/);
  const ranges = (await desk.parts()).map(({ range }) => range);
  expect(new Set(ranges).size).toBe(ranges.length);
});

test('a page of somebody else on the way is no policy, and the last one stays', async () => {
  await desk.offer(97, { mandatory: false });
  await desk.start('check').prints(/"latestVersion":"1\.0\.0\.97"/);
  for (const fault of [{ status: 200 }, { fields: { disabled: null } }]) {
    const match = { path: '/update-service/' };
    await desk.client.control('PUT', 'faults', [{ match, times: 10, ...fault }]);
    const client = desk.start('manual manual');
    await client.prints(/rests/);
    // One for each time that somebody asks, however impatiently.
    expect(client.output.match(/box .*/g)).toEqual(Array(2).fill('box 更新失败，请稍后重试'));
    await client.kill();
  }
  const kept = readFileSync(path.join(desk.userData, 'version/policyCache.json'), 'utf8');
  expect(JSON.parse(kept).policy.latestVersion).toBe('1.0.0.97');
});

test('a version that never gets to a window is taken back, and the person hears of it once', async () => {
  for (const [at, behaviour] of ['throws', 'hangs', 'ends', 'starts again'].entries()) {
    await desk.reset();
    await desk.offer(102 + at, { behaviour });
    const client = desk.start('check download install', { VD_TRIAL_SECONDS: '5' });
    await client.prints(/1\.0\.0\.10\d begins[\s\S]*1\.0\.0\.96 box 更新失败，请稍后重试/);
    await client.kill();
    const again = desk.start();
    await again.prints(/1\.0\.0\.96 rests/);
    expect(again.output).not.toContain('box');
  }
});

test('a version that only starts slowly, because others need the processor, stays', async () => {
  await desk.offer(111, { behaviour: 'is slow' });
  const client = desk.start('check download install', { VD_TRIAL_SECONDS: '3' });
  const [end] = await client.prints(/0\.111 rests|0\.96 box/);
  expect(end).toBe('0.111 rests');
});

test('a version that hangs is taken back, however soon people end each of its starts', async () => {
  await desk.offer(110, { behaviour: 'hangs' });
  const client = desk.start('check download install', { VD_TRIAL_SECONDS: '10' });
  await client.prints(/0\.110 begins/);
  client.signal('SIGTERM');
  await client.ended;
  await desk.start('', { VD_TRIAL_SECONDS: '600' }).prints(/1\.0\.0\.96 rests/);
});

test('of a version that hangs nothing stays, though somebody has started it twice', async () => {
  await desk.offer(112, { behaviour: 'hangs' });
  const client = desk.start('check download install', { VD_TRIAL_SECONDS: '5' });
  await client.prints(/0\.112 begins/);
  desk.start('', { VD_TRIAL_SECONDS: '600' });
  await client.prints(/0\.96 box/);
  const left = () =>
    spawnSync('pgrep', ['-f', path.join(desk.home, 'versions/1.0.0.112')], { encoding: 'utf8' });
  await expect.poll(() => left().stdout).toBe('');
});

test('whoever may not take a version on trial back starts the one before', async () => {
  await installRelease(
    await desk.pack(96, { behaviour: 'quits' }),
    path.join(desk.folder, 'releases/96'),
    desk.home,
  );
  const inHome = (name: string) => path.join(desk.home, name);
  renameSync(inHome('current'), inHome('fallback'));
  symlinkSync('versions/1.0.0.97', inHome('current'));
  chmodSync(desk.home, 0o555);
  // Root may write everywhere.
  const asOthers = process.getuid!() === 0 ? 'setpriv --bounding-set=-dac_override' : 'env';
  const { stdout } = spawnSync(`${asOthers} '${inHome('harbel')}'`, { shell: true, encoding: 'utf8' });
  chmodSync(desk.home, 0o755);
  expect(stdout).toBe('1.0.0.96 begins\n');
});

test('an update stays when its first start was ended on purpose, or the old version failed at its end', async () => {
  for (const { build, behaviour, TRIAL_ANSWER, code } of [
    { build: 106, behaviour: 'quits', code: 0 },
    { build: 107, behaviour: 'is asked to end', code: 143 },
    { build: 97, TRIAL_ANSWER: 'fail', code: 1 },
  ]) {
    await desk.reset();
    await desk.offer(build, { behaviour });
    const client = desk.start('check download install', { TRIAL_ANSWER });
    expect(await client.ended).toBe(code);
    expect(readlinkSync(path.join(desk.home, 'current'))).toBe(`versions/1.0.0.${build}`);
  }
});

test('whenever everything is killed, the next start runs a whole version and leaves nothing behind', async () => {
  const link = (name: string, build: number) => {
    const draft = path.join(desk.home, 'draft');
    symlinkSync(`versions/1.0.0.${build}`, draft);
    renameSync(draft, path.join(desk.home, name));
  };
  for (const { moment, leaves, runs } of [
    { moment: 'while unpacking', leaves: () => desk.leaveDraft(), runs: 96 },
    { moment: 'between the two links', leaves: () => link('fallback', 96), runs: 96 },
    {
      moment: 'before the first window',
      leaves() {
        link('fallback', 96);
        link('current', 97);
      },
      runs: 97,
    },
  ]) {
    await desk.reset();
    await desk.offer(97);
    const client = desk.start('check download');
    await client.prints(/rests, ready-to-install/);
    await client.kill();
    leaves();
    // As at a start that finds a newer version at once: its package comes before the first window.
    writeFileSync(path.join(desk.userData, 'updates/newer.part'), '');
    const next = desk.start();
    await next.prints(new RegExp(`1\\.0\\.0\\.${runs} rests`));
    expect(versions(), moment).toEqual(['1.0.0.96', '1.0.0.97']);
    expect(desk.exists(desk.home, 'fallback'), moment).toBe(false);
    expect(packages(), moment).toContain('newer.part');
    await next.kill();
  }
});

test('whoever installs a release by hand keeps the client that is there until the new one is whole', async () => {
  const wrong = { ...(await desk.pack(97)), version: '1.0.0.98' };
  const folder = path.join(desk.folder, 'releases/97');
  await expect(installRelease(wrong, folder, desk.home)).rejects.toThrow('安装包与更新清单不符');
  await desk.start().prints(/1\.0\.0\.96 rests/);
});

test('a mandatory update comes before everything else, until it is installed', async () => {
  await desk.offer(97, { mandatory: true });
  const record = () => JSON.parse(readFileSync(path.join(desk.userData, 'version/mandatory.json'), 'utf8'));
  for (const TRIAL_ANSWER of ['exit', 'crash']) {
    const client = desk.start('manual', { TRIAL_ANSWER });
    await client.prints(/window/);
    expect(await client.ended).toBe(0);
    expect(record()).toEqual({ sourceVersion: '1.0.0.96', targetVersion: '1.0.0.97' });
  }
  await desk.client.control('PUT', 'faults', [{ match: { path: '/update-service/' }, times: 9, drop: true }]);
  const offline = desk.start();
  expect(await offline.ended).toBe(0);
  expect(offline.output).not.toContain('runs');

  await desk.client.control('PUT', 'faults', []);
  const client = desk.start('', { TRIAL_ANSWER: 'restart' });
  await client.prints(/1\.0\.0\.97 rests/);
  expect(client.output).not.toContain('1.0.0.96 runs');
  expect(record()).toBeNull();
});

test('whoever may not update the client goes on with it, and hears who can', async () => {
  await desk.offer(97, { mandatory: true });
  expect(await desk.start('manual').ended).toBe(0);
  const client = desk.start('check manual', {}, { hasLauncher: false });
  await client.prints(/runs[\s\S]*"isForAdministrator":true[\s\S]*box 当前系统不支持自动更新[\s\S]*rests/);
});

test('who has seen a mandatory update fail hears of it before its window comes back', async () => {
  await desk.offer(109, { mandatory: true, behaviour: 'throws' });
  const client = desk.start('manual', { TRIAL_ANSWER: 'restart' });
  await client.prints(/96 window[\s\S]*109 begins\n[\s\S]*96 box 更新失败，请稍后重试[\s\S]*96 window/);
});

test('a version that is ready can be installed, too, when it has become mandatory and that fails', async () => {
  await desk.offer(97);
  const match = { path: '/update-service/' };
  await desk.client.control('PUT', 'faults', [
    { match, times: 1, fields: {} },
    { match, times: 1, fields: { forceUpdate: true } },
    { match, times: 1, drop: true },
  ]);
  const client = desk.start('check download check install');
  await client.prints(/"hasUpdate":true[\s\S]*"failed":true[\s\S]*1\.0\.0\.97 rests/);
});

test('a mandatory update whose feed has another version is refused', async () => {
  await desk.offer(100, { mandatory: true });
  await desk.pack(97);
  desk.replaceServed(100, 97);
  const client = desk.start('manual');
  await client.prints(/更新清单版本与强更目标不一致/);
  await client.prints(/1\.0\.0\.96 rests/);
});

test.skipIf(!hasSmallDisk)('also on a full disk people hear whether there is a newer version', async () => {
  const disk = new SmallDisk(desk.userData, '64k');
  try {
    disk.fill();
    const client = desk.start('manual');
    await client.prints(/box 当前已是最新版本/);
    await client.kill();
  } finally {
    disk.unmount();
  }
});

test.skipIf(!hasSmallDisk)('a mandatory update that is ready is installed on a full disk, too', async () => {
  const { size } = await desk.offer(97, { mandatory: true });
  const disk = new SmallDisk(desk.userData, `${Math.ceil(size / 1024) * 2}k`);
  try {
    expect(await desk.start('manual').ended).toBe(0);
    disk.fill();
    const client = desk.start('', { TRIAL_ANSWER: 'restart' });
    await client.prints(/1\.0\.0\.97 rests/);
    await client.kill();
  } finally {
    disk.unmount();
  }
});

test.skipIf(!hasSmallDisk)('a disk that fills up on the way costs the package and nothing else', async () => {
  const { size } = await desk.offer(101, { behaviour: randomBytes(300_000).toString('hex') });
  const disk = new SmallDisk(desk.userData, `${Math.ceil(size / 1024) * 2}k`);
  try {
    await desk.client.control('PUT', 'faults', [
      { match: { path: '/client/' }, times: 99, bytesPerSecond: 40_000 },
    ]);
    const client = desk.start('check download');
    await expect.poll(async () => (await desk.parts()).length).toBeGreaterThan(1);
    disk.fill();
    await client.prints(/download fails: ENOSPC/);
    expect(packages()).toEqual([]);
    expect(versions()).toEqual(['1.0.0.96']);
    await client.kill();
  } finally {
    disk.unmount();
  }
});
