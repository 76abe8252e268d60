import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { uploadPaths } from '../../../common/wire/uploadServer';
import { openTestTransferPage } from '../../../e2e/testTransferPage';

const password = 'open sesame';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

test('an upload into the safe box goes on after a restart when the box is open again', async () => {
  let safeToken: string | null = null;
  const page = await openTestTransferPage(cloud, { getSafeToken: () => safeToken });
  const { user } = page.drive;
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(user).setUp(password);
  const file = path.join(page.folder, 'diary.txt');
  writeFileSync(file, 'secret'.repeat(100_000));
  await user.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 50_000 }]);
  const place = { pdirKey: box.main, ppdirKey: '', targetPath: '保险箱' };
  await page.transfers.addUpload({ filePaths: [file], ...place, safeToken: box.token });
  await expect.poll(() => page.rows()[0]!.loadedBytes).toBeGreaterThan(0);
  page.restartKilled();
  const retry = () => page.transfers.retryUpload(page.rows()[0]!.id);
  await retry();
  expect(page.rows()).toMatchObject([{ status: 'failed', errorMessage: '保险箱任务需重新验证密码' }]);

  await user.control('PUT', 'faults', []);
  await box.unlock(password);
  safeToken = box.token;
  const shownPaths = new Set<string | undefined>();
  page.store.subscribe(() => shownPaths.add(page.rows()[0]?.localFilePath));
  await page.transfers.startAll('upload');
  await expect.poll(() => page.rows()[0]!.status).toBe('completed');
  expect([await box.names(), await page.items()]).toEqual([['diary.txt'], []]);
  expect([...shownPaths].filter(Boolean)).toEqual([]);
  await page.stop();
});

test('what is edited while its upload into the safe box is paused goes up as it is then', async () => {
  const page = await openTestTransferPage(cloud, { getSafeToken: () => box.token });
  const { user } = page.drive;
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(user).setUp(password);
  const file = path.join(page.folder, 'diary.txt');
  writeFileSync(file, 'secret');
  const unheard = [{ match: { path: uploadPaths.commit }, after: true, hang: true }];
  await user.control('PUT', 'faults', unheard);
  const place = { pdirKey: box.main, ppdirKey: '', targetPath: '保险箱' };
  await page.transfers.addUpload({ filePaths: [file], ...place, safeToken: box.token });
  await expect.poll(() => box.names()).toEqual(['diary.txt']);
  await page.transfers.pauseAll('upload');
  writeFileSync(file, 'edited');
  await user.control('PUT', 'faults', []);
  await page.transfers.startAll('upload');
  await expect.poll(() => page.rows()[0]!.status).toBe('completed');
  expect(await box.names()).toEqual(['diary.txt']);
  await page.stop();
});
