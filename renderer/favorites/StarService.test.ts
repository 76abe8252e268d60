import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../cloud/testCloud';
import { openTestDrive } from '../../e2e/testDrive';
import { createRequestService } from '../foundation/request/RequestService';
import { StarApi } from './StarApi';
import { StarService } from './StarService';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

async function folderOf(count: number) {
  const drive = await openTestDrive(cloud, count);
  const { apiClient, disk } = drive.start();
  const files = (await disk.queryDirContent(drive.folder)).map(({ key, parentKey, name }) => ({
    key,
    fileId: key,
    pdirKey: parentKey,
    filename: name,
  }));
  drive.calls.length = 0;
  return { drive, files, stars: new StarService({ api: new StarApi(createRequestService({ apiClient })) }) };
}

test('only files that the service took count as marked', async () => {
  const { drive, files, stars } = await folderOf(250);
  const refused = [files[0]!, files[120]!, files[249]!].map(({ key }) => key);
  await drive.user.control('PUT', 'refused-entries', Object.fromEntries(refused.map(key => [key, 1000])));
  const { succeeded, failed } = await stars.setStarBatch(files, true);
  expect([succeeded.length, failed]).toEqual([247, refused]);
  expect(drive.calls).toHaveLength(3);
  const states = await stars.batchQuery(files);
  expect([...states].flatMap(([key, isFavorite]) => (isFavorite ? [] : [key])).sort()).toEqual(
    refused.sort(),
  );
});

for (const fields of [{ ret: null }, { file: [] }]) {
  test(`files are marked unless the answer refuses them: ${JSON.stringify(fields)}`, async () => {
    const { drive, files, stars } = await folderOf(2);
    await drive.user.control('PUT', 'faults', [{ match: drive.own('DiskFileStarSet'), fields }]);
    expect((await stars.setStarBatch(files, true)).failed).toEqual([]);
  });
}

test('a file that is refused without its name does not count as marked', async () => {
  const { drive, files, stars } = await folderOf(1);
  const fields = { file: [{ ret: 1000 }] };
  await drive.user.control('PUT', 'faults', [{ match: drive.own('DiskFileStarSet'), fields }]);
  expect(await stars.setStarBatch(files, true)).toMatchObject({ succeeded: [], failed: [files[0]!.key] });
});

test('a request that fails ends the batch, and what was marked before stays', async () => {
  const { drive, files, stars } = await folderOf(250);
  await drive.user.control('PUT', 'faults', [
    { match: { name: 'DiskFileStarSet' }, times: 1 },
    { match: { name: 'DiskFileStarSet' }, retcode: 1000 },
  ]);
  const { succeeded, failed } = await stars.setStarBatch(files, true);
  expect([succeeded.length, failed.length, drive.calls.length]).toEqual([100, 150, 2]);
});
