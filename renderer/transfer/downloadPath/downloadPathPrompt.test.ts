import { expect, test } from 'vitest';
import {
  type DownloadPathChoice,
  registerDownloadPathPrompt,
  requestDownloadSavePath,
} from './downloadPathPrompt';

test('a second download asks where to go when the first has its answer', async () => {
  const open = new Map<string, (choice: DownloadPathChoice | null) => void>();
  const stop = registerDownloadPathPrompt(
    ({ fileName }) => new Promise(answer => open.set(fileName, answer)),
  );
  const ask = (fileName: string) => requestDownloadSavePath({ fileName, fileCount: 1, defaultPath: '' });
  const [mine, linked] = [ask('mine'), ask('linked')];
  await expect.poll(() => [...open.keys()]).toEqual(['mine']);
  open.get('mine')!({ savePath: '/here', setAsDefault: false });
  expect(await mine).toMatchObject({ savePath: '/here' });
  await expect.poll(() => [...open.keys()]).toEqual(['mine', 'linked']);
  open.get('linked')!(null);
  expect(await linked).toBeNull();
  stop();
});
