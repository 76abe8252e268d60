import { randomBytes } from 'node:crypto';
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { uploadFile } from '../../cloud/client/uploadFile';
import { CloudFiles } from '../../e2e/CloudFiles';
import { until } from '../../e2e/client';
import { noteOpened } from '../../e2e/editors';
import { Machine } from '../../e2e/machine';
import { FilesPage } from '../drive/FilesPage';
import { median, print } from '../drive/figures';

const runs = 5;
const mebibyte = 1024 * 1024;

/** From the key that opens a document to its editor, beside its bare download; and from a save to the cloud. */
export async function timeEdits(): Promise<void> {
  const machine = await Machine.start({ display: true });
  try {
    const noted = noteOpened(machine, 'text/plain');
    const files = await CloudFiles.of(machine.cloudClient());
    const { pdir_key: folder } = await files.find('说明.txt');
    const names = Array.from({ length: runs }, (_, index) => `0 ${index}.txt`);
    for (const name of names) {
      const content = Buffer.from(randomBytes(25 * mebibyte).toString('hex'));
      await uploadFile(files.cloud, { folder, name, content });
    }
    const client = await machine.startClient();
    const page = new FilesPage(await client.signIn());
    const opening: number[] = [];
    const bare: number[] = [];
    const saving: number[] = [];
    for (const name of names) {
      const file = await files.find(name);
      let began = performance.now();
      await files.contentOf(file);
      bare.push(performance.now() - began);

      await page.select(name);
      rmSync(noted, { force: true });
      const pressed = Date.now();
      await page.press('Enter');
      const copy = await until(() => readFileSync(noted, 'utf8').trim());
      opening.push(statSync(noted).mtimeMs - pressed);

      writeFileSync(copy, name);
      began = performance.now();
      await until(async () => String(await files.contentOf(file)) === name, 30_000);
      saving.push(performance.now() - began);
    }
    print('50 MB text: in its editor', '2 × bare', { ms: median(opening), bare: median(bare) });
    print('save: in the cloud', '2 to 5 s to notice it', { ms: median(saving) });
  } finally {
    await machine.stop();
  }
}
