import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { downloadFile } from '../cloud/client/downloadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { type Client, demoAccount, rowOf } from './client';
import { chooseEditors, hasMousepad, Mousepad } from './editors';
import { Machine } from './machine';

const document = '文件 1.txt';
const own = '文件 1(1).txt';

/** One of two people who have a document of their share group open. */
class Member {
  client!: Client;
  page!: Frame;
  readonly editor: Mousepad;

  constructor(readonly machine: Machine) {
    chooseEditors(machine);
    this.editor = new Mousepad(machine);
  }

  async open(account: number): Promise<void> {
    this.client = await this.machine.startClient();
    this.page = await this.client.signIn(account);
    await this.page.getByRole('button', { name: '首页', exact: true }).click();
    await this.page.getByRole('button', { name: '共享组', exact: true }).click();
    for (const name of ['编辑部', document])
      await rowOf(this.page, name).getByText(name, { exact: true }).click();
    await this.editor.show(document);
  }

  write = (text: string) => this.editor.write(document, text);
  reads = (text: string) => this.page.getByText(text).waitFor();
}

let ann: Member;
let ben: Member;
let control: CloudClient;
let folder: string;
beforeAll(async () => {
  if (!hasMousepad) return;
  const desktop = { display: true, bus: true };
  const first = await Machine.start(desktop);
  ann = new Member(first);
  ben = new Member(await Machine.start({ ...desktop, cloud: first.cloud }));
  control = first.cloudClient();
  await control.signIn(demoAccount);
  await control.fill('/稿件', 1);
  const group = { uid: demoAccount, name: '编辑部', path: '/稿件' };
  folder = ((await control.control('POST', 'group', group)) as { dir_key: string }).dir_key;
  await Promise.all([ann.open(demoAccount), ben.open(700002)]);
});
afterAll(async () => {
  for (const member of [ben, ann]) await member?.machine.stop();
});

/** All that the group has, by name. */
async function texts(): Promise<Record<string, string>> {
  const listing = await control.call(harbelOrdiskClient.DiskDirFileInfoList, {
    dir_key: folder,
    load_type: 1,
  });
  const found: Record<string, string> = {};
  for (const { filename, file_id } of listing.FileItem_items)
    found[filename] = String(await downloadFile(control, folder, file_id));
  return found;
}
const expectTexts = (expected: Record<string, string>) => expect.poll(texts).toEqual(expected);

test.skipIf(!hasMousepad)(
  'of two people in one document, the second goes on in a file beside it',
  async () => {
    await ann.write('Ann');
    await expectTexts({ [document]: 'Ann' });
    await ben.write('Ben');
    await ben.reads(`「${document}」在别处也有修改，你的修改已另存为「${own}」`);
    await expectTexts({ [document]: 'Ann', [own]: 'Ben' });

    // Ben's client is killed with a save that it hasn't sent.
    await control.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 1 }]);
    await ben.write('Ben 2');
    await ben.reads(`正在上传 ${own}`);
    ben.client.program.signal('SIGKILL');
    await ben.client.program.ended;
    await control.control('PUT', 'faults', []);
    await ann.write('Ann 2');
    await expectTexts({ [document]: 'Ann 2', [own]: 'Ben' });
    ben.client = await ben.machine.startClient();
    await expectTexts({ [document]: 'Ann 2', [own]: 'Ben 2' });
  },
);
