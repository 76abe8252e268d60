import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Frame } from 'playwright-core';
import type { CloudClient } from '../../cloud/client/CloudClient';
import { uploadFile } from '../../cloud/client/uploadFile';
import { FilesPage } from '../drive/FilesPage';
import { longestOf, median, print } from '../drive/figures';
import { look } from '../drive/frameWatch';

const count = 1000;
const steps = 12;
const photo = fileURLToPath(new URL('../../cloud/seed/57.jpg', import.meta.url));

/** Leafs through the pictures of a long folder, as quickly as somebody who looks at each for a moment. */
export async function leaf(frame: Frame, cloud: CloudClient): Promise<void> {
  const folder = await cloud.fill('/pictures');
  const content = await readFile(photo);
  // The newest file stands first.
  for (let at = count - 1; at >= 0; at -= 1) {
    // What follows the end of a picture makes it another file.
    const name = nameOf(at);
    await uploadFile(cloud, { folder, name, content: Buffer.concat([content, Buffer.from(name)]) });
  }
  const page = new FilesPage(frame);
  await page.open();
  await page.press('F5');
  await page.row('pictures').click();
  await page.row(nameOf(0)).click();
  const watched = [];
  for (let at = 1; at <= steps; at += 1) {
    await wait(1500);
    watched.push(await page.watch(() => page.press('ArrowRight'), look(showsPicture, nameOf(at))));
  }
  await page.press('Escape');
  await page.press('Alt+ArrowLeft');
  print(`next of ${count} pictures`, '2 frames', {
    ms: median(watched.map(({ seen }) => seen[0]!.ms)),
    frame: median(watched.map(({ seen }) => seen[0]!.frame)),
    longest: longestOf(...watched),
  });
}

const nameOf = (at: number) => `${String(at + 1).padStart(4, '0')}.jpg`;

/** In the page. */
const showsPicture = (name: string) => {
  const picture = document.querySelector<HTMLImageElement>(`.image-preview img[alt="${name}"]`);
  return picture?.complete && picture.checkVisibility({ visibilityProperty: true });
};
