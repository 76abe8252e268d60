// Draws and prints the files that the demo account of every new local cloud has, and checks them in under
// cloud/seed/. Needs ffmpeg beside Chromium: npx tsx scripts/make-seed.ts
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import type { SeedFile } from '../cloud/firstStart';
import { findChromium } from '../shell/chromium/browser';
import { documents } from './seed/documents';
import { type Document, docx, pptx, xlsx, zip } from './seed/office';
import { drawScene } from './seed/scene';

/**
 * Empties the seed folder except for `kinds/`, then makes documents, photos, a film, a tune and
 * some odd files, and writes `files.json` last. Everything passes through `keep`, which stores the
 * content under a running number and notes its real path and date in `files`. One browser page
 * serves both for printing PDFs and for drawing photos and film frames, so the browser stays open
 * until those are done. Dates, tune and noise are computed rather than random, so they are the
 * same in each run.
 */
const out = fileURLToPath(new URL('../cloud/seed/', import.meta.url));
const files: SeedFile[] = [];

/**
 * The number comes from the length of `files`: a PDF kept as the tenth becomes `10.pdf`. Changing
 * the order of the calls therefore renames the files on disk.
 */
function keep(place: string, content: Buffer | string, modified: Date): void {
  const file = `${String(files.length + 1).padStart(2, '0')}${path.extname(place)}`;
  writeFileSync(path.join(out, file), content);
  files.push({ path: place, file, modified: modified.toISOString() });
}

// Its folder `kinds/` is made by another script.
for (const name of readdirSync(out)) if (name !== 'kinds') rmSync(path.join(out, name));
const browser = await chromium.launch({
  executablePath: findChromium() ?? undefined,
  args: ['--no-sandbox'],
});
const page = await browser.newPage();
// The compiler of this script names functions with a helper that pages don't have.
await page.addInitScript('globalThis.__name = work => work');
// An init script takes effect only with the next navigation, so the page has to go somewhere
// before the first drawing.
await page.goto('about:blank');

for (const [at, { path: place, day, ...document }] of documents.entries()) {
  // Spreads the documents over the nine hours from 9:00, Chinese time. The one at index 9 gets 603
  // % 540 = 63 minutes, so 10:03.
  const made = new Date(Date.parse(`${day}T09:00:00+08:00`) + ((at * 67) % 540) * 60_000);
  // An ending that isn't in the table gives no maker, and the document is written as plain lines
  // of text.
  const make = { '.docx': docx, '.xlsx': xlsx, '.pptx': pptx, '.pdf': print }[path.extname(place)];
  keep(place, make ? await make(document) : `${document.text.join('\n')}\n`, made);
}
for (let number = 0; number < 24; number++) {
  // One photo a month from November 2024 to October 2026; `Date.UTC` carries months above 11 into
  // the next years. Number 17 has month 27, so April 2026, on day 3 + 187 % 25 = 15. Days stay
  // within 3 to 27, which every month has.
  const taken = new Date(
    Date.UTC(2024, 10 + number, 3 + ((number * 11) % 25), 6 + (number % 12), (number * 17) % 60),
  );
  keep(`照片/${taken.getUTCFullYear()}/${photoName(number, taken)}`, await photograph(number, taken), taken);
}
keep('视频/帆船.mp4', await film(), new Date('2026-05-03T18:20:00+08:00'));
keep('音乐/潮声小调.mp3', await play(), new Date('2025-10-12T20:00:00+08:00'));
await keepOddities();
await browser.close();
// One of each kind lies in the main folder as well: people look there first.
for (const place of ['文档/项目计划.docx', '照片/2026/花田.jpg', '视频/帆船.mp4', '音乐/潮声小调.mp3']) {
  // Only the list gets a second entry; both paths share one stored file. Each path above must
  // match one kept earlier: `花田.jpg` is photo 17, so changes to the dates or names of photos can
  // break this.
  files.push({ ...files.find(file => file.path === place)!, path: path.basename(place) });
}
writeFileSync(path.join(out, 'files.json'), `${JSON.stringify(files, null, 1)}\n`);

/**
 * Title, text and cells go into the page as HTML without escaping, so they must not contain `<` or
 * `&` as plain characters.
 */
async function print({ title, text, rows = [] }: Document): Promise<Buffer> {
  const cells = rows.map(row => `<tr>${row.map(cell => `<td>${cell}</td>`).join('')}</tr>`);
  await page.setContent(`<!doctype html><html lang="zh-CN"><title>${title}</title><style>
    body { font: 12pt/1.8 "Noto Sans CJK SC", sans-serif; color: #152221; }
    h1 { color: #0f5855; font-size: 24pt; border-bottom: 2pt solid #f2ae45; }
    td { border-bottom: 1px solid #dde6e3; padding: 4pt 24pt 4pt 0; }
  </style><h1>${title}</h1>${text.map(words => `<p>${words}</p>`).join('')}<table>${cells.join('')}</table>`);
  return page.pdf({ format: 'A4', margin: { top: '2cm', bottom: '2cm', left: '2cm', right: '2cm' } });
}

/** One is stored lying, as phones do it, and one doesn't say when it was taken. */
async function photograph(number: number, taken: Date): Promise<Buffer> {
  // Numbers 4, 9, 14 and 19 are upright. Number 19 is the one stored lying below, with an
  // orientation that turns it back.
  const size = number % 5 === 4 ? { width: 1800, height: 2400 } : { width: 2400, height: 1800 };
  const drawn = await draw(page, { ...size, number, time: 0 });
  // Exif wants colons in the date too: `2026:06:12 13:23:00`.
  const time = taken.toISOString().slice(0, 19).replaceAll('-', ':').replace('T', ' ');
  const about = { Make: 'Harbel', Model: 'Seed' };
  const dated = { IFD0: { ...about, DateTime: time }, IFD2: { DateTimeOriginal: time } };
  const photo = sharp(drawn)
    .withExif(number === 21 ? { IFD0: about } : dated)
    .jpeg({ quality: 84, mozjpeg: true });
  if (number === 19) photo.rotate(270).withMetadata({ orientation: 6 });
  return photo.toBuffer();
}

function photoName(number: number, taken: Date): string {
  const names = ['晨光里的船', '雨后的山', '夜航', '码头小镇', '花田', '雾'];
  // Photos 1, 5, 9, 13, 17 and 21 take the six names in turn, since 17 >> 2 is 4, `花田`. The others
  // are named by their time, like `IMG_20241103_060000.jpg`. Photo 21, which has no date inside,
  // so has none in its name either.
  if (number % 4 === 1) return `${names[(number >> 2) % names.length]}.jpg`;
  return `IMG_${taken.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '_')}.jpg`;
}

async function draw(
  canvasPage: Page,
  scene: { width: number; height: number; number: number; time: number },
): Promise<Buffer> {
  // The function travels as its source text, so `drawScene` must not use anything from outside
  // itself that the page lacks.
  const data = await canvasPage.evaluate(
    `(() => {
      const draw = ${drawScene.toString()};
      const { width, height, number, time } = ${JSON.stringify(scene)};
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      draw(canvas, number, time);
      return canvas.toDataURL('image/png');
    })()`,
  );
  return Buffer.from(String(data).split(',')[1]!, 'base64');
}

async function film(): Promise<Buffer> {
  // A real file rather than a pipe, because `+faststart` has to go back and move the index to the
  // front. The process number keeps two runs apart.
  const target = path.join(tmpdir(), `harbel-seed-${process.pid}.mp4`);
  const input = '-v error -y -f image2pipe -framerate 20 -c:v png -i -'.split(' ');
  const output = '-c:v libx264 -pix_fmt yuv420p -crf 21 -movflags +faststart -bitexact'.split(' ');
  const ffmpeg = spawn('ffmpeg', [...input, ...output, target], { stdio: ['pipe', 'inherit', 'inherit'] });
  // 160 frames at 20 a second make 8 seconds. The 20 here and the `-framerate` above must agree,
  // or the film runs at another speed than the scene.
  for (let frame = 0; frame < 160; frame++) {
    ffmpeg.stdin.write(await draw(page, { width: 960, height: 540, number: 2, time: frame / 20 }));
  }
  // Tells ffmpeg that no more frames follow; without it, it would go on waiting and never exit.
  ffmpeg.stdin.end();
  await once(ffmpeg, 'exit');
  return take(target);
}

/** A slow tune over the sound of waves. */
async function play(): Promise<Buffer> {
  const rate = 22050;
  // Semitones above 261.6 Hz: 9 gives 261.6 × 2^(9/12), about 440 Hz.
  const tune = [0, 4, 7, 9, 7, 4, 2, 0, -3, 0, 2, 4, 7, 4, 2, 0];
  const samples = new Int16Array(rate * 13);
  let noise = 0;
  for (const at of samples.keys()) {
    const time = at / rate;
    const tone = (note: number) => {
      const since = time - note * 0.75;
      if (since < 0 || since > 2 || note >= tune.length) return 0;
      return Math.sin(2 * Math.PI * 261.6 * 2 ** (tune[note]! / 12) * since) * Math.exp(-since * 2.2);
    };
    // A note begins every 0.75 s and sounds for 2 s, so no more than three overlap. At 4 s these
    // are notes 5, 4 and 3, while note 2, begun at 1.5 s, is over.
    const beat = Math.floor(time / 0.75);
    // Each value keeps 97 % of the last one, which dulls the hiss to a rush. It stays within ±0.5.
    noise = noise * 0.97 + (((at * 16807) % 2147483647) / 2147483647 - 0.5) * 0.03;
    const wave = noise * (1 + Math.sin(time * 1.1)) * 0.8;
    const end = Math.min(1, time * 4, (13 - time) / 1.5);
    // Three fading notes reach at most about 1.23 together and the waves 0.8, so the sum stays
    // near 18,300 at most, well inside the 16 bits of a sample.
    samples[at] = (tone(beat) + tone(beat - 1) + tone(beat - 2) + wave) * end * 9000;
  }
  const target = path.join(tmpdir(), `harbel-seed-${process.pid}.mp3`);
  // Bare samples have no header, so ffmpeg must be told their format, rate and single channel.
  const input = ['-v', 'error', '-y', '-f', 's16le', '-ar', String(rate), '-ac', '1', '-i', '-'];
  const about = ['-metadata', 'title=潮声小调', '-metadata', 'artist=海边图书角'];
  execFileSync('ffmpeg', [...input, '-b:a', '96k', ...about, '-bitexact', target], {
    input: Buffer.from(samples.buffer),
  });
  return take(target);
}

function take(file: string): Buffer {
  const content = readFileSync(file);
  rmSync(file);
  return content;
}

/** What programs trip over. */
async function keepOddities(): Promise<void> {
  // Names that end in `/` are folders, one of them empty. `照片/` and `文档/` have no entry of their
  // own: a reader has to infer them from the paths of their files.
  const archive = await zip({
    '图书角资料/': '',
    '图书角资料/说明.txt': '这个压缩包里有几层文件夹。\n',
    '图书角资料/照片/原图/清单.csv': '编号,名称\n1,码头\n2,灯塔\n',
    '图书角资料/照片/缩略图/': '',
    '图书角资料/文档/计划.docx': await docx(documents[0]!),
  });
  keep('图书角资料.zip', archive, new Date('2026-06-30T17:00:00+08:00'));
  keep('空文件.txt', '', new Date('2025-02-02T02:02:00+08:00'));
  // 39 characters five times, `完` and the ending make 200 characters but 592 bytes in UTF-8, more
  // than the 255 that common Linux file systems allow for a name. On disk it has only its number.
  const long = `${'这是一个名字非常非常长的文件，用来看看列表、菜单和对话框怎样处理放不下的文字，'.repeat(5)}完.txt`;
  keep(long, '名字很长，内容很短。\n', new Date('2025-08-08T08:08:00+08:00'));
}
