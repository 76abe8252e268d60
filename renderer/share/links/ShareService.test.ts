import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { harbelShare } from '../../../common/wire/harbelShare';
import { openTestDrive } from '../../../e2e/testDrive';
import { createRequestService } from '../../foundation/request/RequestService';
import type {} from '../shareSlice';
import { ShareApi } from './ShareApi';
import { ShareService } from './ShareService';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

/** An account that has made so many links, and the service of its page. */
async function accountWithLinks(count: number) {
  const drive = await openTestDrive(cloud, 1);
  const { apiClient, store, disk } = drive.start();
  const api = new ShareApi(createRequestService({ apiClient }));
  const [file] = await disk.queryDirContent(drive.folder);
  const input = { fileList: [{ pdirKey: drive.folder, fileId: file!.key }], shareName: file!.name };
  for (let made = 0; made < count; made += 1) await api.createShare(input);
  drive.calls.length = 0;
  return {
    drive,
    input,
    service: new ShareService({ api, store, platform: {} as never }),
    list: () => store.getState().share,
    shown: () => store.getState().share.items.map(({ shareKey }) => shareKey),
    async inCloud() {
      const request = { offset: 0, size: 100, order: 0 };
      const { item_list } = await drive.user.call(harbelShare.HarbelShareList, request);
      return item_list.map(({ share_key }) => share_key);
    },
  };
}

type Account = Awaited<ReturnType<typeof accountWithLinks>>;

const cancelFive = ({ service, shown }: Account) => service.cancelShares(shown().slice(3, 8));
const makeTwo = async ({ service, input }: Account) => {
  await service.createShare(input);
  await service.createShare(input);
};
const cancelUnheard = async (account: Account) => {
  await account.drive.loseAnswer('HarbelShareDelete');
  await cancelFive(account);
};

for (const { what, change } of [
  { what: 'links are cancelled', change: cancelFive },
  { what: 'links are made', change: makeTwo },
  { what: 'links are cancelled and the first answer gets lost', change: cancelUnheard },
]) {
  test(`after ${what}, the next page goes on where the last one ended`, async () => {
    const account = await accountWithLinks(45);
    const { service, list, shown, inCloud, drive } = account;
    await service.loadShares();
    await service.loadMore();
    await change(account);
    await expect.poll(() => list().loading).toBe(false);
    while (!list().finished) await service.loadMore();
    expect(shown()).toEqual(await inCloud());

    drive.calls.length = 0;
    await service.loadShares();
    expect(shown()).toEqual(await inCloud());
    expect(drive.calls).toEqual([]);
  });

  for (const moment of ['beforeCall', 'afterCall'] as const) {
    test(`when ${what} while a page is on its way (${moment}), it is asked for again`, async () => {
      const account = await accountWithLinks(45);
      const { service, list, shown, inCloud, drive } = account;
      await service.loadShares();
      let changed: Promise<unknown> | undefined;
      drive[moment] = command => {
        if (command === 'HarbelShareList') changed ??= change(account);
        return command === 'HarbelShareList' && changed;
      };
      while (!list().finished) await service.loadMore();
      expect(shown()).toEqual(await inCloud());
    });
  }
}

test('an empty page ends the list, whatever it says of more', async () => {
  const { service, list, drive } = await accountWithLinks(0);
  const match = drive.own('HarbelShareList');
  await drive.user.control('PUT', 'faults', [{ match, fields: { done: 0 } }]);
  await service.loadShares();
  expect(list().finished).toBe(true);
});

test('only links that the service has ended leave the list, and a refusal is told', async () => {
  const { service, shown, drive } = await accountWithLinks(3);
  await service.loadShares();
  const links = shown();
  await drive.user.control('PUT', 'refused-entries', { [links[1]!]: 1000 });
  await expect(service.cancelShares(links)).rejects.toThrow('取消分享失败');
  expect(shown()).toEqual([links[1]]);
});

test('a link whose code was refused is there, and its maker learns that it is open to all', async () => {
  const { service, input, list, drive } = await accountWithLinks(0);
  await drive.refuse('HarbelSharePwdCreate');
  await expect(service.createShare({ ...input, sharePwd: ' abcd ' })).rejects.toThrow('提取码设置失败');
  expect(list().items).toMatchObject([{ sharePwd: '' }]);
  await drive.user.control('PUT', 'faults', []);
  expect(await service.createShare({ ...input, sharePwd: ' abcd ' })).toMatchObject({ sharePwd: 'abcd' });
});

test('a new link has its name, also when the answer leaves it out', async () => {
  const { service, input, list, drive } = await accountWithLinks(0);
  await drive.user.control('PUT', 'faults', [
    { match: drive.own('HarbelShareAddV2'), fields: { share_name: null } },
  ]);
  await service.createShare(input);
  expect(list().items).toMatchObject([{ shareName: input.shareName }]);
});

test('a link shows the code that it has, also when the answer about that got lost', async () => {
  const { service, input, list, drive } = await accountWithLinks(0);
  await service.loadShares();
  await drive.loseAnswer('HarbelSharePwdCreate');
  await expect(service.createShare({ ...input, sharePwd: 'abcd' })).rejects.toThrow('提取码设置失败');
  await expect.poll(() => list().items).toMatchObject([{ sharePwd: 'abcd' }]);
});
