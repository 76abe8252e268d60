import { expect, test } from 'vitest';
import { DownloadLinks } from './DownloadLinks';

test.each([
  [undefined, 'download'],
  ['', 'download'],
  ['700001', 'download'],
  ['700002', 'ask'],
  ['700002。您的账号异常，请重新登录', 'refuse'],
  ['700002\n', 'refuse'],
])('a link for the account %j: %s', async (uin, expected) => {
  const done: string[] = [];
  const note = (what: string) => async () => void done.push(what);
  const links = new DownloadLinks({
    download: note('download'),
    refuse: note('refuse'),
    askToSwitch: async () => !done.push('ask'),
    signOut: note('sign out'),
  });
  links.setAccount('700001');
  links.add({ share_key: 'key', ...(uin !== undefined && { uin }) });
  await expect.poll(() => done).toEqual([expected]);
});
