import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileOperation } from '../common/wire/harbelFileOperation';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { downloadFile } from './client/downloadFile';
import { uploadFile } from './client/uploadFile';
import { seedFolder } from './ownFolders';
import { startTestCloud, type TestCloud } from './testCloud';

const hasPrograms = ['soffice', 'pdftohtml'].every(program => !spawnSync(program, ['--help']).error);
const chinese = readFileSync(path.join(seedFolder, 'kinds/中文.pdf'));
const withPassword = readFileSync(path.join(seedFolder, 'kinds/密码是 1234.pdf'));
const emptyPage = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>> endobj
trailer <</Root 1 0 R>>`;

const { PdfConvertOffice, PdfConvertProgress, PdfConvertTerminate } = harbelFileOperation;

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

async function userWith(content: Uint8Array) {
  const user = await cloud.user();
  const folder = user.main;
  const { file_id } = await uploadFile(user, { folder, name: '潮汐.pdf', content: Buffer.from(content) });
  const file_item = { file_id, filename: '潮汐', pdir_key: folder, ppdir_key: '' };
  const start = async (convert_type: number) =>
    (await user.call(PdfConvertOffice, { file_item, convert_type })).task_id;
  const end = async (task_id: string) => {
    for (;;) {
      const answer = await user.call(PdfConvertProgress, { task_id });
      if (answer.status <= 0 || answer.status === 100) return answer;
      await wait(100);
    }
  };
  const names = async () => {
    const list = await user.call(harbelOrdiskClient.DiskDirFileInfoList, { dir_key: folder, load_type: 1 });
    return list.FileItem_items.map(({ filename }) => filename).sort();
  };
  return { user, folder, start, end, names };
}

test.skipIf(!hasPrograms)('a PDF becomes three documents that hold its text', async () => {
  const { user, folder, start, end, names } = await userWith(chinese);
  const ends = await Promise.all([0, 1, 2].map(async type => end(await start(type))));
  expect(await names()).toEqual(['潮汐.docx', '潮汐.pdf', '潮汐.pptx', '潮汐.xlsx']);
  for (const { file_id } of ends) {
    const parts = unzipSync(await downloadFile(user, folder, file_id!));
    const text = Object.values(parts)
      .map(part => strFromU8(part))
      .join('');
    expect(text.replace(/<[^>]*>|\s/g, '')).toContain('茶水');
  }
});

test.skipIf(!hasPrograms)('what cannot be converted fails with a reason, and leaves nothing', async () => {
  const scan = await userWith(Buffer.from(emptyPage));
  expect(await scan.end(await scan.start(0))).toEqual({ status: -1, error_msg: '文档中没有可转换的文字' });
  const locked = await userWith(withPassword);
  expect((await locked.end(await locked.start(2))).status).toBe(-1);
  expect(await locked.names()).toEqual(['潮汐.pdf']);
});

test.skipIf(!hasPrograms)(
  'a cancelled conversion leaves nothing, and the end of the space stops one',
  async () => {
    const { user, start, end, names } = await userWith(chinese);
    const task_id = await start(2);
    await user.call(PdfConvertTerminate, { task_id });
    expect((await end(task_id)).status).toBe(-2);
    await user.control('PATCH', `accounts/${user.cookies.get('uid')}`, { total_space: chinese.length });
    await expect(start(0)).rejects.toThrow('1053');
    expect(await names()).toEqual(['潮汐.pdf']);
  },
);
