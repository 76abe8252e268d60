// How fast a folder of a share group opens, beside what the web API alone costs. Needs a built client: npm run build.
import { harbelShareDir } from '../common/wire/harbelShareDir';
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { FilesPage } from './drive/FilesPage';
import { longestOf, median, print, printHeads } from './drive/figures';
import type { Watched } from './drive/frameWatch';

const { ShareDirDirCreate, ShareDirDirList, ShareDirDirFileCopyFromHarbel, ShareDirAllList } = harbelShareDir;

const group = 'speed';
const size = 2000;
const runs = [1, 2, 3, 4, 5].map(String);
/** As many as the client asks for at once. */
const pageSize = 100;

/** Makes the group with a folder for each run. Answers its key. */
async function makeGroup(): Promise<string> {
  await cloud.call(ShareDirDirCreate, { dir_name: group, dir_desc: '', dir_type: 0 });
  const { dir_list } = await cloud.call(ShareDirDirList, { load_type: 0 });
  const { dir_key } = dir_list[0]!.dir_item;
  for (const name of runs) {
    const folder = {
      ppdir_key: '',
      pdir_key: '',
      dir_key: await cloud.fill(`/${name}`, size),
      dir_name: name,
    };
    await cloud.call(ShareDirDirFileCopyFromHarbel, {
      src_pdir_key: '',
      src_ppdir_key: '',
      file_list: [],
      dir_list: [folder],
      dst_pdir_key: dir_key,
      dst_ppdir_key: '',
      dst_owner_uin: demoAccount,
      owner: { share_root_dir_uin: demoAccount, share_root_dir_key: dir_key },
    });
  }
  return dir_key;
}

async function listPage(dirKey: string, start: number) {
  const page = { get_type: 0, start, count: pageSize, sort_field: 2, reverse_order: false };
  const { disk_dir_batch_list_msg_rsp: answer } = await cloud.call(ShareDirAllList, {
    disk_dir_batch_list_msg_req: {
      pdir_key: '',
      dir_list: [{ dir_key: dirKey, ...page, get_abstract_url: true }],
    },
    owner: { share_root_dir_uin: demoAccount, share_root_dir_key: groupKey },
  });
  return answer.dir_list[0]!;
}

/** The same requests as the client sends, and how long they take. */
async function listBare(dirKey: string): Promise<{ firstPage: number; whole: number }> {
  const begin = performance.now();
  let firstPage: number | undefined;
  for (let start = 0, length = pageSize; length === pageSize; start += pageSize) {
    length = (await listPage(dirKey, start)).file_list.length;
    firstPage ??= performance.now() - begin;
  }
  return { firstPage: firstPage!, whole: performance.now() - begin };
}

const machine = await Machine.start();
const cloud = machine.cloudClient();
let groupKey = '';
try {
  await cloud.signIn(demoAccount);
  groupKey = await makeGroup();
  const { dir_list: folders } = await listPage(groupKey, 0);
  const client = await machine.startClient();
  const page = new FilesPage(await client.signIn());
  // Not by way of the first page, which would stay behind with rows of its own.
  await page.frame.evaluate(() => location.assign('#/files/share-dir'));
  await page.row(group).click();

  for (const delay of [0, 60]) {
    printHeads(`${delay} ms of delay in the cloud`);
    await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, times: 1e9, delayMs: delay }]);
    const listed: Awaited<ReturnType<typeof listBare>>[] = [];
    const watched: Watched[] = [];
    for (const { dir_key, dir_name } of folders) {
      listed.push(await listBare(dir_key));
      await page.row(dir_name).waitFor();
      watched.push(await page.enter(dir_name, size));
      await page.goUp(group);
    }
    print(`a group's folder of ${size}: first rows`, '', {
      ms: median(watched.map(({ seen }) => seen[0]!.ms)),
      bare: median(listed.map(({ firstPage }) => firstPage)),
      frame: median(watched.map(({ seen }) => seen[0]!.frame)),
    });
    print(`a group's folder of ${size}: all rows`, '1.5 × bare, no frame over 50 ms', {
      ms: median(watched.map(({ seen }) => seen[1]!.ms)),
      bare: median(listed.map(({ whole }) => whole)),
      longest: longestOf(...watched),
    });
  }
} finally {
  await machine.stop();
}
