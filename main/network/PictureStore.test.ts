import { mkdtempSync, readdirSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { PictureStore } from './PictureStore';

function temporaryFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-pictures-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

const picture = (size: number) => ({
  headers: { 'content-type': 'image/png' },
  body: Buffer.alloc(size, 10),
});

test('a picture is there after a restart, unless its file was cut short or is too old', async () => {
  const folder = temporaryFolder();
  await new PictureStore(folder).save('http://thumb/a.png', picture(100));
  const restarted = new PictureStore(folder);
  expect(await restarted.get('http://thumb/a.png')).toEqual(picture(100));
  expect(await restarted.get('http://thumb/b.png')).toBeUndefined();
  expect(
    await new PictureStore(folder, { ageMs: -1, bytes: 1000 }).get('http://thumb/a.png'),
  ).toBeUndefined();

  truncateSync(path.join(folder, readdirSync(folder)[0] as string), 90);
  expect(await restarted.get('http://thumb/a.png')).toBeUndefined();
});

test('the oldest pictures make room for new ones', async () => {
  const store = new PictureStore(temporaryFolder(), { ageMs: 60_000, bytes: 1000 });
  for (const name of ['a', 'b', 'a', 'c']) await store.save(name, picture(400));
  const kept = await Promise.all(['a', 'b', 'c'].map(async name => Boolean(await store.get(name))));
  expect(kept).toEqual([true, false, true]);
});
