import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

test('an account with too many files is in order again once they fit, and a frozen one by a click', async () => {
  const user = await cloud.user();
  await user.fill('/Big', 3);
  const uid = user.cookies.get('uid');
  const set = (user_status: number, total_space: number) =>
    user.control('PATCH', `accounts/${uid}`, { total_space, space_clean_info: { user_status } });
  const state = async () => {
    const info = await user.call(harbelOrdiskClient.DiskUserInfoGet, {});
    return [info.space_clean_info.user_status, info.file_total];
  };

  await set(1, 1);
  expect(await state()).toEqual([1, 3]);
  const { body } = await user.ask('/disk/cleardir');
  const [first, ...others] = [...body.matchAll(/value="(.*?)"/g)].map(([, key]) => `file=${key}`);
  await user.ask('/disk/cleardir', { method: 'POST', body: `${first}&file=gone` });
  expect(await state()).toEqual([1, 2]);
  await user.ask('/disk/cleardir', { method: 'POST', body: others.join('&') });
  expect(await state()).toEqual([0, 0]);

  await set(2, 1);
  expect(await state()).toEqual([2, 0]);
  expect((await user.ask('/unfreeze')).body).toContain('<button');
  await user.ask('/unfreeze', { method: 'POST' });
  expect(await state()).toEqual([0, 0]);
  expect((await user.ask('/unfreeze')).body).not.toContain('<button');
});
