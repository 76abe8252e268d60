// Makes one small real file of every kind that the client opens in a way of its own, and checks them in under
// cloud/seed/kinds/, from where `npm run cloud:seed -- "/Kinds" --kinds` takes them. Needs LibreOffice, ffmpeg,
// heif-enc, qpdf and 7zz beside Chromium: npx tsx scripts/make-kinds.ts
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import sharp from 'sharp';
import { findChromium } from '../shell/chromium/browser';
import { keepArchives } from './seed/archives';
import { documents } from './seed/documents';
import { docx, pptx, xlsx } from './seed/office';

/**
 * Fills the folder with sample files, group by group: PDFs printed by Chromium, office files,
 * pictures, texts, media and archives. What Node or sharp can write goes through `keep`; the rest
 * is made by outside programs through `make`. Several steps read what an earlier one has written,
 * so the order within a group matters. The draft folder holds intermediate files and is removed at
 * the end. The pictures start from two photos in the folder above, which must be there beforehand.
 */
const out = fileURLToPath(new URL('../cloud/seed/kinds/', import.meta.url));
const draft = mkdtempSync(path.join(tmpdir(), 'harbel-kinds-'));
mkdirSync(out, { recursive: true });

const keep = (name: string, content: Uint8Array | string) => writeFileSync(path.join(out, name), content);
/**
 * Waits for the program and throws if it is absent or fails, which ends the script. Its output is
 * dropped, so to see why something failed, run the command by hand.
 */
const make = (program: string, ...args: string[]) => execFileSync(program, args, { stdio: 'ignore' });
const documentOf = (ending: string) => documents.find(({ path: place }) => place.endsWith(ending))!;
/**
 * Splitting behind each `。` rather than at it leaves the mark with its sentence.
 */
const sentences = documents.flatMap(({ text }) => text).flatMap(text => text.split(/(?<=。)/));

await keepPdfs();
await keepOfficeFiles();
await keepPictures();
keepTexts();
keepMedia();
await keepArchives(keep);
rmSync(draft, { recursive: true });

async function keepPdfs(): Promise<void> {
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ['--no-sandbox'],
  });
  const page = await browser.newPage();
  const print = async (name: string, pages: number, perPage: number) => {
    // Sentences are numbered on across pages: with 6 to a page, the second page starts at sentence
    // 6, counted from 0. Each section breaks the page after itself.
    const sheets = Array.from({ length: pages }, (_, at) => {
      const text = Array.from({ length: perPage }, (_, line) => sentenceAt(at * perPage + line));
      return `<section><h1>第 ${at + 1} 页</h1><p>${text.join('</p><p>')}</p></section>`;
    });
    await page.setContent(`<!doctype html><html lang="zh-CN"><title>${name}</title><style>
      body { font: 12pt/1.8 "Noto Sans CJK SC", sans-serif; } section { break-after: page; }
      h1 { color: #0f5855; }</style>${sheets.join('')}`);
    const margin = { top: '2cm', bottom: '2cm', left: '2cm', right: '2cm' };
    keep(name, await page.pdf({ format: 'A4', margin }));
  };
  await print('中文.pdf', 3, 6);
  await print('300 页.pdf', 300, 14);
  await browser.close();
  const locked = path.join(out, '密码是 1234.pdf');
  // Encrypts the PDF printed above, so that one must be written first. The two equal words are the
  // user's and the owner's password, and `--` ends the options of the encryption.
  make('qpdf', '--encrypt', '1234', '1234', '256', '--', path.join(out, '中文.pdf'), locked);
}

/** The sentences come in another order each time, as in a real book. */
function sentenceAt(at: number): string {
  // With 10 sentences, places 0, 1, 2 give sentences 0, 9, 8, and place 10 gives 1: each further
  // round starts 31 on, so it doesn't repeat the one before. As 7919 is prime, a round uses every
  // sentence once, unless their number is a multiple of it. No chance is involved, so every run
  // gives the same text.
  return sentences[(at * 7919 + Math.floor(at / sentences.length) * 31) % sentences.length]!;
}

async function keepOfficeFiles(): Promise<void> {
  const made = [
    { name: '计划', ending: 'docx', older: ['doc', 'rtf'], content: await docx(documentOf('.docx')) },
    { name: '账本', ending: 'xlsx', older: ['xls'], content: await xlsx(documentOf('.xlsx')) },
    { name: '讲稿', ending: 'pptx', older: ['ppt'], content: await pptx(documentOf('.pptx')) },
  ];
  for (const { name, ending, older, content } of made) {
    keep(`${name}.${ending}`, content);
    for (const old of older) {
      const source = path.join(out, `${name}.${ending}`);
      // A profile of its own keeps this LibreOffice apart from one that is open on the desktop,
      // and goes away with the draft folder.
      const profile = `-env:UserInstallation=file://${draft}/office`;
      make('soffice', profile, '--headless', '--convert-to', old, '--outdir', out, source);
    }
  }
}

async function keepPictures(): Promise<void> {
  const photo = path.join(out, '../58.jpg');
  // A function, because each picture needs a fresh pipeline. In sharp a later `resize` replaces
  // the earlier one, so the PNG below is scaled once, from the photo straight to 640 × 480.
  const small = () => sharp(photo).resize(1200, 900);
  keep('图.png', await small().resize(640, 480).png({ palette: true }).toBuffer());
  keep('图.webp', await small().webp().toBuffer());
  keep('图.tiff', await small().resize(320, 240).tiff({ compression: 'jpeg' }).toBuffer());
  // A telephone held upright writes the picture lying, and how to turn it.
  const upright = await sharp(path.join(out, '../47.jpg')).resize(900, 1200).toBuffer();
  // Turned by 270°, the 900 × 1200 picture is stored as 1200 × 900. Orientation 6 asks the viewer
  // for another 90° clockwise, which makes a full turn: it stands upright again.
  keep('手机照片.jpg', await sharp(upright).rotate(270).withMetadata({ orientation: 6 }).jpeg().toBuffer());
  // Smooth, so that so large a picture makes a small file.
  const huge = sharp(photo, { limitInputPixels: false }).blur(12).resize(12000, 9000, { kernel: 'cubic' });
  keep('12000 × 9000.jpg', await huge.jpeg({ quality: 30, mozjpeg: true }).toBuffer());
  // sharp doesn't write BMP, so ffmpeg makes it from a PNG in the draft folder.
  const plain = path.join(draft, 'plain.png');
  await small().png().toFile(plain);
  make('ffmpeg', '-y', '-i', plain, '-vf', 'scale=320:240', '-pix_fmt', 'bgr24', path.join(out, '图.bmp'));
  make(
    'ffmpeg',
    '-y',
    '-f',
    'lavfi',
    '-i',
    'testsrc=size=240x180:rate=5:duration=2',
    path.join(out, '动图.gif'),
  );
  const turned = path.join(draft, 'turned.jpg');
  await small().jpeg().toFile(turned);
  make('heif-enc', '-q', '50', '-o', path.join(out, '照片.heic'), turned);
  // The script in it removes the whole drawing, so a viewer that runs scripts shows nothing.
  keep(
    '图.svg',
    `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300" viewBox="0 0 80 60">
  <script>document.documentElement.remove()</script>
  <rect width="80" height="60" fill="#deeae6"/><path d="M38 8v34H16z" fill="#f2ae45"/>
  <path d="M42 16v26h17z" fill="#8bbdb2"/><path d="M12 46h56c-3 7-9 10-16 10H28c-7 0-13-3-16-10z" fill="#0f5855"/>
</svg>
`,
  );
}

function keepTexts(): void {
  // Node's buffers can't write these encodings. `iconv` fails on a character that the encoding
  // lacks, which is why the Big5 file has a text in traditional characters.
  const encode = (text: string, encoding: string) =>
    execFileSync('iconv', ['-f', 'UTF-8', '-t', encoding], { input: text });
  const simple = Array.from({ length: 40 }, (_, at) => `第 ${at + 1} 行：${sentenceAt(at)}\n`).join('');
  const traditional =
    '2026-05-04 09:12:33 系統啟動完成，讀取設定檔。\n2026-05-04 09:12:41 無法連線，稍後再試。\n'.repeat(8);
  keep('GB18030.log', encode(simple, 'GB18030'));
  keep('Big5.log', encode(traditional, 'BIG5'));
  // The mark at the start has to be put in by hand, as `utf16le` adds none; it tells readers the
  // encoding and the byte order.
  keep('UTF-16.log', Buffer.from(`\ufeff${simple}`, 'utf16le'));
  const line = (at: number) => `2026-05-04 09:12:33.${at} [信息] 第 ${at} 次检查：一切正常\n`;
  let long = '';
  // Measuring goes through the whole text, so it is done once per 1000 lines. The loop stops at
  // the first full batch beyond 3 MiB, after 46,000 lines.
  for (let at = 0; Buffer.byteLength(long) < 3 * 1024 * 1024; at += 1000) {
    for (let next = at; next < at + 1000; next++) long += line(next);
  }
  keep('3 MB.log', long);
  keep('便条.txt', simple);
  // Cells are joined as they are, without quotes, so none may contain a comma or a line break.
  keep(
    '表.csv',
    `${documentOf('.xlsx')
      .rows!.map(row => row.join(','))
      .join('\n')}\n`,
  );
  keep('说明.md', '# 说明\n\n这里每种文件各有一个，**逐个点开**看看。\n\n- 图片\n- 文档\n');
  keep('数据.json', `${JSON.stringify({ 名称: '海边图书角', 书架: [1, 2, 3], 开放: true }, null, 2)}\n`);
  keep(
    '网页.html',
    `<!doctype html>
<title>网页</title>
<h1>看到标签，而不是标题，就对了</h1>
<script>document.title = '运行了'; alert('运行了')</script>
<img src="x" onerror="alert('运行了')">
`,
  );
  keep('程序.py', 'def greet(name):\n\treturn f"你好，{name}"\n\n\nprint(greet("海边"))\n');
  keep('便条.txt.gz', gzipSync(simple));
  // Packs the note written above. With `-C` the archive holds its bare name instead of the path on
  // this computer.
  make('tar', '-C', out, '-cf', path.join(out, '便条.tar'), '便条.txt');
}

function keepMedia(): void {
  const film = ['-f', 'lavfi', '-i', 'testsrc=size=320x180:rate=10:duration=3'];
  const tone = ['-f', 'lavfi', '-i', 'sine=frequency=440:duration=10'];
  make('ffmpeg', '-y', ...film, '-pix_fmt', 'yuv420p', '-movflags', '+faststart', path.join(out, '影片.mp4'));
  make('ffmpeg', '-y', ...tone, '-b:a', '32k', path.join(out, '声音.mp3'));
  make('ffmpeg', '-y', ...tone, '-b:a', '32k', path.join(out, '声音.wma'));
  // The container is named here, so that ffmpeg needn't tell it from the ending.
  make('ffmpeg', '-y', ...tone, '-b:a', '32k', '-f', 'mp4', path.join(out, '声音.f4a'));
}
