import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { downloadFile } from '../../../cloud/client/downloadFile';
import type { Fault } from '../../../cloud/control/Faults';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { openTestTransferPage } from '../../../e2e/testTransferPage';

let cloud: TestCloud;
let page: Awaited<ReturnType<typeof openTestTransferPage>>;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud);
});
afterEach(async () => {
  await page.drive.user.control('POST', 'reset');
  await page.stop();
});
afterAll(() => cloud.stop());

/** A file of this computer, in a folder of its own if told. */
function file(name: string, content: string, folder = 'source'): string {
  mkdirSync(path.join(page.folder, folder), { recursive: true });
  const at = path.join(page.folder, folder, name);
  writeFileSync(at, content);
  return at;
}

/** What the drive holds, by name. */
async function contents(): Promise<Record<string, string>> {
  const { user } = page.drive;
  const found = (await page.items()).map(async ({ key, name }) => [
    name,
    String(await downloadFile(user, user.main, key)),
  ]);
  return Object.fromEntries(await Promise.all(found));
}

const refuse = (name: string, fault: Fault) =>
  page.drive.user.control('PUT', 'faults', [{ match: { name }, ...fault }]);
const heal = () => page.drive.user.control('PUT', 'faults', []);

test.each([
  { when: 'in the same run', restart: () => {} },
  { when: 'after a restart', restart: () => page.restartKilled() },
])('a paused upload sends what the file holds when it goes on $when', async ({ restart }) => {
  const known = file('known.txt', 'old');
  await page.upload(known);
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  await page.disk.remove(await page.items());
  page.transfers.clearAllCompleted();

  await refuse('DiskFileUpload', { hang: true });
  await page.upload(known);
  await expect.poll(() => page.drive.calls.filter(call => call === 'DiskFileUpload')).toHaveLength(2);
  await page.transfers.pauseAll('upload');
  restart();
  writeFileSync(known, 'new');
  await heal();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  expect(await contents()).toEqual({ 'known.txt': 'new' });
});
