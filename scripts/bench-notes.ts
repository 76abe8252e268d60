// How soon a note is there, and how typing in it feels while it is saved. Needs a built client: npm run build. With
// --quick each note is written in for a few seconds only. The figures say most on an idle machine.
import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import sharp from 'sharp';
import { NoteClient } from '../cloud/client/NoteClient';
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { median, print, printHeads, quantile } from './drive/figures';
import { look, watchFrames } from './drive/frameWatch';

const bursts = process.argv.includes('--quick') ? 2 : 10;
const lettersOfBurst = 40;

const paragraph = '潮水退下去以后，石头上留着一层盐。我们沿着盐线走，谁也不说话。'.repeat(8);
const textOf = (letters: number) =>
  `<p>${paragraph}</p>`.repeat(Math.max(1, Math.round(letters / paragraph.length)));

/** Of noise, which no compression makes smaller. */
async function pictures(megabytes: number): Promise<string> {
  const raw = { width: 512, height: 512, channels: 3 } as const;
  const draw = async () => {
    const picture = await sharp(randomBytes(raw.width * raw.height * raw.channels), { raw })
      .png()
      .toBuffer();
    return `<p><img src="data:image/png;base64,${picture.toString('base64')}"></p>`;
  };
  const first = await draw();
  const rest = Array.from({ length: Math.round((megabytes * 1e6) / first.length) - 1 }, draw);
  return [first, ...(await Promise.all(rest))].join('');
}

const notes = [
  { title: '1,000 characters', body: textOf(1000), longest: 50 },
  { title: '150,000 characters', body: textOf(150_000), longest: 50 },
  { title: '5 MB of pictures', body: textOf(1000) + (await pictures(5)), longest: 100 },
];

async function open(page: Frame, title: string): Promise<void> {
  const times: number[] = [];
  for (let run = 0; run < 5; run++) {
    await page.getByText('short', { exact: true }).first().click();
    await page.waitForFunction(() => document.querySelector('.ql-editor')?.textContent === 'short');
    await wait(500);
    const isShown = look(title => document.querySelector('.ql-editor p')?.textContent === title, title);
    const { seen } = await watchFrames(
      page,
      () => page.getByText(title, { exact: true }).first().click(),
      isShown,
    );
    times.push(seen[0]!.ms);
  }
  print(`${title}: open`, '', { ms: median(times) });
}

/** From each key to the frame with its letter, and the longest time in which the page did nothing else. */
async function type(page: Frame, title: string, longest: number): Promise<void> {
  await page.locator('.ql-editor p').nth(1).click();
  await page.evaluate(`globalThis.__name = named => named; (${watchKeys})()`);
  const { keyboard } = page.page();
  for (let burst = 0; burst < bursts; burst++) {
    for (let letter = 0; letter < lettersOfBurst; letter++) {
      const next = wait(100);
      await keyboard.press('a');
      await next;
    }
    // So long that the note is saved.
    await wait(2000);
  }
  const { letters, blocks } = await page.evaluate<ReturnType<typeof watchKeys>>('globalThis.typed');
  const goal = `two frames, nothing over ${longest} ms`;
  print(`${title}: a letter`, goal, { ms: median(letters), longest: Math.max(0, ...blocks) });
  print(`${title}: 95 % of the letters`, '', { ms: quantile(letters, 0.95) });
}

/** Runs in the page. */
function watchKeys() {
  const typed = { letters: [] as number[], blocks: [] as number[] };
  Object.assign(globalThis, { typed });
  const drawn = new MessageChannel();
  const pressed: number[] = [];
  drawn.port1.onmessage = () => {
    for (const time of pressed.splice(0)) typed.letters.push(performance.now() - time);
  };
  // The letter is in the page by then, and is drawn at the end of the next frame.
  addEventListener('keyup', () => requestAnimationFrame(() => drawn.port2.postMessage(0)), true);
  addEventListener('keydown', ({ timeStamp }) => pressed.push(timeStamp), true);
  new PerformanceObserver(list => {
    typed.blocks.push(...list.getEntries().map(({ duration }) => duration));
  }).observe({ type: 'longtask' });
  return typed;
}

const machine = await Machine.start();
try {
  const cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  const account = new NoteClient(cloud);
  for (const { title, body } of [{ title: 'short', body: '' }, ...notes])
    await account.add(`<p>${title}</p>${body}`, { title });
  const client = await machine.startClient();
  const page = await client.signIn();
  await page.evaluate(() => {
    location.hash = '/files/note';
  });
  await page.locator('.ql-editor').waitFor();
  printHeads('notes');
  for (const { title, longest } of notes) {
    await open(page, title);
    await type(page, title, longest);
  }
} finally {
  await machine.stop();
}
