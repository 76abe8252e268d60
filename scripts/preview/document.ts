/*
 * Measures the time from a click on a PDF of 300 pages to its first drawn page, beside the time
 * that the same requests take without a browser. openDocument first gets a cookie through
 * takeCookie, which later lets fetchAgain ask the page's host directly. In each run it notes the
 * length of the cloud's log, opens the PDF, and repeats what the log has gained since. The first
 * run is left out of both medians.
 */
import type { Frame } from 'playwright-core';
import type { CloudClient } from '../../cloud/client/CloudClient';
import type { LoggedRequest } from '../../cloud/control/RequestLog';
import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import { FilesPage } from '../drive/FilesPage';
import { median, print } from '../drive/figures';

const runs = 5;
const name = '300 页.pdf';

/** From the click on a long PDF to its first page. */
export async function openDocument(frame: Frame, cloud: CloudClient): Promise<void> {
  await takeCookie(cloud, await cloud.fill('/Kinds', 0, { kinds: true }));
  const page = new FilesPage(frame);
  await page.open();
  await page.press('F5');
  await page.row('Kinds').click();
  const times: number[] = [];
  const bareTimes: number[] = [];
  // Counts from 0 up to and including 5, so there are six runs; slice(1) drops the first and
  // leaves five.
  for (let run = 0; run <= runs; run += 1) {
    await page.row(name).waitFor();
    // Read before the clock starts, so that this request doesn't count. Entries from this position
    // on belong to the run.
    const before = ((await cloud.control('GET', 'log')) as LoggedRequest[]).length;
    const start = performance.now();
    await page.row(name).click();
    await frame.frameLocator('.preview-layer iframe').locator('.page[data-loaded] canvas').first().waitFor();
    times.push(performance.now() - start);
    const log = (await cloud.control('GET', 'log')) as LoggedRequest[];

    bareTimes.push(await fetchAgain(cloud, log.slice(before)));
    await page.press('Escape');
    // The next run looks for the same layer, so the old one must be gone, or its canvas would end
    // that wait at once.
    await frame.locator('.preview-layer').waitFor({ state: 'detached' });
  }
  await page.press('Alt+ArrowLeft');
  // At the first time the browser learns the page's code.
  print('PDF of 300 pages: first page', 'no wait for the whole', {
    ms: median(times.slice(1)),
    bare: median(bareTimes.slice(1)),
  });
}

/** Without it the page's host gives nothing away. */
async function takeCookie(cloud: CloudClient, dir_key: string): Promise<void> {
  const { DiskDirFileInfoList, DiskFileDocDownloadAbs } = harbelOrdiskClient;
  const { FileItem_items } = await cloud.call(DiskDirFileInfoList, { dir_key, load_type: 1 });
  const { file_id, filename } = FileItem_items.find(file => file.filename === name)!;
  const asked = { pdir_key: dir_key, file_id, filename, file_type: 3, result_type: 1 };
  const { cookie_name, cookie } = await cloud.call(DiskFileDocDownloadAbs, asked);
  cloud.cookies.set(cookie_name!, cookie!);
}

/** What the page has asked for, one after the other. */
async function fetchAgain(cloud: CloudClient, log: LoggedRequest[]): Promise<number> {
  const start = performance.now();
  for (const { host, path, range } of log.filter(each => each.host.startsWith('doc.'))) {
    // The same range is asked for again, so that only the parts that the viewer fetched are
    // counted, not the whole file.
    await cloud.ask(`http://${host}:${cloud.port}${path}`, { headers: range ? { range } : {} });
  }
  return performance.now() - start;
}
