/*
 * Measures how soon suggestions appear after a keyword is typed, among a million file names. The
 * cloud is filled first; then each of five keywords is sent straight to the cloud for a bare time,
 * and typed into the search box while the frames are watched. Medians of both are printed side by
 * side.
 */
import type { Frame } from 'playwright-core';
import type { CloudClient } from '../../cloud/client/CloudClient';
import { harbelFileSearch } from '../../common/wire/harbelFileSearch';
import { median, print } from '../drive/figures';
import { look, watchFrames } from '../drive/frameWatch';

/**
 * 10 folders of 100,000 files make the 1,000,000 names that the printed line speaks of; change
 * them together.
 */
const folders = 10;
const filesInEach = 100_000;

/** From the last key in the search box to its suggestions, which begin with a pause of 300 ms. */
export async function search(page: Frame, cloud: CloudClient): Promise<void> {
  for (let folder = 1; folder <= folders; folder += 1) {
    await cloud.fill(`/names/${folder}`, filesInEach);
  }
  await page.getByRole('button', { name: '全局搜索文件名' }).click();
  const field = page.getByPlaceholder('全局搜索文件名');
  const times: number[] = [];
  const bareTimes: number[] = [];
  for (const keyword of ['12345', '23456', '34567', '45678', '56789']) {
    const start = performance.now();
    await cloud.call(harbelFileSearch.FileSearchbyKeyWord, {
      key_word: keyword,
      local_context: '',
      type: 0,
      suffix: 0,
      count: 50,
    });
    bareTimes.push(performance.now() - start);
    const pressLast = async () => {
      // All but the last character goes in at once, and the last as a real key: 1234, then 5.
      await field.fill(keyword.slice(0, -1));
      await field.press(keyword.slice(-1));
    };
    const { seen } = await watchFrames(page, pressLast, look(suggests, keyword));
    times.push(seen[0]!.ms);
  }
  print('search among 1,000,000 names: last key', '300 ms + bare + 2 frames', {
    ms: median(times),
    bare: median(bareTimes),
  });
}

/** In the page. */
const suggests = (keyword: string) => document.querySelector('.search-entry')?.textContent?.includes(keyword);
