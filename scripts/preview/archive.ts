/*
 * Measures how long the client takes to show the first rows of a ZIP with 50,000 entries, beside
 * the time the cloud alone needs for the same list. openArchives uploads three such archives,
 * times each directly through timeList, and only then has the page open them one after another.
 * That order matters: by the time of a click the cloud has already listed the archive twice. One
 * line with the medians is printed at the end.
 */
import { zipSync } from 'fflate';
import type { Frame } from 'playwright-core';
import type { CloudClient } from '../../cloud/client/CloudClient';
import { uploadFile } from '../../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import { FilesPage, text } from '../drive/FilesPage';
import { longestOf, median, print } from '../drive/figures';

/**
 * Stays below 65,535, the most that a plain ZIP directory can count.
 */
const entries = 50_000;
const runs = 3;

/** Opens archives with very many files. */
export async function openArchives(frame: Frame, cloud: CloudClient): Promise<void> {
  const folder = await cloud.fill('/archives');
  const page = new FilesPage(frame);
  const names = Array.from({ length: runs }, (_, run) => `${run + 1}.zip`);
  for (const name of names) await uploadFile(cloud, { folder, name, content: archiveOf(name) });
  const bareTimes: number[] = [];
  for (const name of names) bareTimes.push(await timeList(cloud, folder, name));

  await page.open();
  await page.press('F5');
  await page.row('archives').click();
  const watched = [];
  for (const name of names) {
    await page.row(name).waitFor();
    // The entries carry the name of their archive, so rows left over from 1.zip can't end the wait
    // for 2.zip.
    watched.push(await page.watch(() => page.row(name).click(), text(`in ${name} `)));
    await page.press('Alt+ArrowLeft');
  }
  print(`archive of ${entries} entries: first rows`, 'bare + 250 ms', {
    ms: median(watched.map(({ seen }) => seen[0]!.ms)),
    bare: median(bareTimes),
    longest: longestOf(...watched),
  });
}

function archiveOf(name: string): Uint8Array {
  const content = Buffer.from('Harbel\n');
  const files = Array.from({ length: entries }, (_, at) => [`in ${name} ${at + 1}.txt`, content] as const);
  // Level 0 stores the contents without compressing them, which would only cost time here.
  return zipSync(Object.fromEntries(files), { level: 0 });
}

/** The second time: the cloud has read the archive by then, as it has when the client asks. */
async function timeList(cloud: CloudClient, folder: string, name: string): Promise<number> {
  const { DiskDirFileInfoList, DiskFileBatchDownload } = harbelOrdiskClient;
  const { FileItem_items } = await cloud.call(DiskDirFileInfoList, { dir_key: folder, load_type: 1 });
  const file = FileItem_items.find(({ filename }) => filename === name)!;
  const { file_list } = await cloud.call(DiskFileBatchDownload, { file_list: [file], download_type: 0 });
  const { download_url: url, cookie_value } = file_list[0]!;
  let time = 0;
  for (const _ of ['first', 'second']) {
    const start = performance.now();
    const list = await cloud.ask('/api/v3/decompress/list', { method: 'POST', body: { url, cookie_value } });
    JSON.parse(list.body);
    // Each round overwrites the time, so the second one is returned. Parsing counts as part of it.
    time = performance.now() - start;
  }
  return time;
}
