import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { makeConfig } from '../common/config';
import type { UpdatePolicy } from '../common/updatePolicy';
import { createVersionRequestSigner } from '../common/version/requestSigner';
import type { CloudClient } from './client/CloudClient';
import { startTestCloud, type TestCloud } from './testCloud';
import { manifestName } from './updates/UpdateOffers';

let cloud: TestCloud;
let client: CloudClient;
const releases = mkdtempSync(path.join(tmpdir(), 'harbel-releases-'));

beforeAll(async () => {
  cloud = await startTestCloud();
  client = cloud.client();
});
beforeEach(async () => {
  await client.control('POST', 'reset');
  await client.control('PUT', 'update-offer', {});
});
afterAll(() => {
  cloud.stop();
  rmSync(releases, { recursive: true });
});

function release(build: number, content = `${build}`): string {
  const folder = path.join(releases, String(build));
  mkdirSync(folder, { recursive: true });
  const about = {
    version: `1.0.0.${build}`,
    arch: 'x64',
    file: `harbel-${build}.zip`,
    size: content.length,
    sha256: content.padStart(64, '0'),
    releaseNotes: `What ${build} brings`,
  };
  writeFileSync(path.join(folder, about.file), content);
  writeFileSync(path.join(folder, manifestName), JSON.stringify({ release: JSON.stringify(about) }));
  return folder;
}

async function ask(build: number, { deviceId = 'device', appKey = makeConfig(0).updatePolicyAppKey } = {}) {
  const query = new URLSearchParams({
    product: 'harbel',
    version: `1.0.0.${build}`,
    deviceId,
    mode: 'push',
    channel: 'stable',
    env: 'PRODUCTION',
    platform: 'win',
    arch: 'x64',
    clientId: 'official',
  });
  const url = `http://update.harbel.localhost:${cloud.port}/update-service/client/version/policy?${query}`;
  const signer = createVersionRequestSigner({ appKey, getCredential: async () => undefined });
  return client.ask(url, { headers: await signer.sign({ method: 'GET', url }) });
}

const latestFor = async (build: number, deviceId?: string): Promise<UpdatePolicy> =>
  JSON.parse((await ask(build, { deviceId })).body);

test('each client hears of the newest version that is meant for it, and can fetch it', async () => {
  expect(await latestFor(96)).toMatchObject({ latestVersion: '1.0.0.96', rollout: 0, downloadUrl: '' });
  await client.control('PUT', 'update-offer', { folder: release(97), mandatory: true });
  await client.control('PUT', 'update-offer', { folder: release(98) });
  const policy = await latestFor(96);
  expect(policy).toMatchObject({
    latestVersion: '1.0.0.97',
    forceUpdate: true,
    releaseNotes: 'What 97 brings',
  });
  expect(await latestFor(97)).toMatchObject({ latestVersion: '1.0.0.98', forceUpdate: false, rollout: 100 });
  const part = await client.ask(policy.downloadUrl, { headers: { range: 'bytes=1-' } });
  expect([part.status, part.body]).toEqual([206, '7']);
  expect((await client.ask(policy.updateManifestUrl!)).body).toContain('1.0.0.97');

  await expect(client.control('PUT', 'update-offer', { folder: release(98, 'other') })).rejects.toThrow(
    '1.0.0.98 was offered with other content',
  );
});

test('a staged offer reaches its share, and each client keeps its answer', async () => {
  await client.control('PUT', 'update-offer', { folder: release(99), share: 50 });
  const devices = Array.from({ length: 200 }, (_, index) => `device-${index}`);
  const ask = () =>
    Promise.all(devices.map(async device => (await latestFor(98, device)).latestVersion === '1.0.0.99'));
  const first = await ask();
  const count = first.filter(Boolean).length;
  expect(count).toBeGreaterThan(70);
  expect(count).toBeLessThan(130);
  expect(await ask()).toEqual(first);
});

test('only clients of the product with the right time are answered', async () => {
  expect(await ask(96, { appKey: 'other' })).toMatchObject({ status: 401, body: 'bad signature' });
  await client.control('PUT', 'clock', { aheadMs: 6 * 60 * 1000 });
  expect(await ask(96)).toMatchObject({ status: 401, body: '' });
});
