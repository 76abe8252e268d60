import { expect, test } from 'vitest';
import { ConfirmedUserApi } from './ConfirmedUserApi';

test('the answer that confirms a session serves one question more, but no later one', async () => {
  let answers = 0;
  const api = new ConfirmedUserApi({ webapp: async () => ({ used_space: ++answers }) as never });
  const confirming = api.confirmSession();
  const askedMeanwhile = api.getUserInfo();
  const used = [await confirming, await askedMeanwhile, await api.getUserInfo()].map(info => info.usedSpace);
  expect(used).toEqual([1, 1, 2]);
});
