/*
 * Makes small archives in the ZIP, 7z and RAR formats and hands each to the caller's keep function
 * with its name. Three ways lead there: zip.js writes the ZIPs in memory, the 7zz program packs a
 * temporary folder, and storedRar puts a RAR together byte by byte. Most of them hold the same few
 * files, so that results can be compared between formats.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { crc32 } from 'node:zlib';
import { TextReader, Uint8ArrayWriter, ZipWriter, type ZipWriterConstructorOptions } from '@zip.js/zip.js';

/** The contents by their paths. */
type Files = Record<string, string>;

const files: Files = {
  '说明.txt': '选中一个文件夹和一个文件，再解压到此处。\n',
  '报告/第一季度.txt': '报告：一月到三月，海边图书角共借出 312 本书。\n',
  '报告/图表/借阅.csv': '月份,本数\n一月,98\n二月,101\n三月,113\n',
  '照片说明/海边.txt': '五月四日，晴。\n',
};
/**
 * Two of these names lead out of the folder that is unpacked into, one by going up and one by an
 * absolute path. Their text says that they shouldn't appear; only the third should.
 */
const outside: Files = { '../../x': '不该出现\n', '/tmp/x': '不该出现\n', '里面.txt': '只有我该出现\n' };
const links: Files = { passwd: '/etc/passwd' };
/**
 * The archives' names tell this password, so both must change together.
 */
const password = '1234';

/** Makes archives of every kind that the cloud unpacks. Needs 7zz. */
export async function keepArchives(keep: (name: string, content: Uint8Array) => void): Promise<void> {
  // Chinese Windows writes names in its own encoding and doesn't say so.
  keep(
    '旧电脑.zip',
    await zip(files, { encodeText: text => encode(text, 'GBK'), useUnicodeFileNames: false }),
  );
  keep('密码是 1234.zip', await zip(files, { password }));
  keep('通向外面.zip', await zip(outside, {}, links));
  keep('资料.7z', sevenZip(files));
  keep('密码是 1234.7z', sevenZip(files, `-p${password}`));
  keep('资料.rar', storedRar(files));
}

/**
 * Without an encoding option the output stays a Buffer, as the raw bytes are wanted. It throws
 * when iconv fails.
 */
const encode = (text: string, encoding: string) =>
  execFileSync('iconv', ['-f', 'UTF-8', '-t', encoding], { input: text });

async function zip(
  files: Files,
  options: ZipWriterConstructorOptions,
  links: Files = {},
): Promise<Uint8Array> {
  const writer = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false, ...options });
  for (const [name, text] of Object.entries(files)) await writer.add(name, new TextReader(text));
  for (const [name, target] of Object.entries(links)) {
    // The mode marks a symbolic link (0o120000) with all permissions (0o777); the content of such
    // an entry is the path it points to.
    await writer.add(name, new TextReader(target), { unixMode: 0o120777 });
  }
  return writer.close();
}

function sevenZip(files: Files, ...options: string[]): Uint8Array {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-7z-'));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.join(folder, path.dirname(name)), { recursive: true });
    writeFileSync(path.join(folder, name), text);
  }
  // Each top-level name is passed once, as 7zz walks folders itself: two files below 报告 give one
  // argument. Running inside the folder keeps its own path out of the archive.
  execFileSync('7zz', ['a', ...options, 'made.7z', ...new Set(Object.keys(files).map(top))], { cwd: folder });
  const content = execFileSync('cat', [path.join(folder, 'made.7z')]);
  rmSync(folder, { recursive: true });
  return content;
}

const top = (name: string) => name.split('/')[0]!;

/** Nothing free compresses into this format, but contents may also stand in it as they are. */
export function storedRar(files: Files): Uint8Array {
  const blocks = Object.entries(files).flatMap(([name, text]) => {
    const [content, path] = [Buffer.from(text), Buffer.from(name)];
    // Offsets count from the end of the 7 bytes that block puts in front. Packed and unpacked size
    // are equal, since nothing is compressed.
    const fields = Buffer.alloc(25);
    fields.writeUInt32LE(content.length, 0);
    fields.writeUInt32LE(content.length, 4);
    fields.writeUInt8(unix, 8);
    fields.writeUInt32LE(crc32(content), 9);
    fields.writeUInt32LE(firstOfMay, 13);
    fields.writeUInt8(version, 17);
    fields.writeUInt8(asItIs, 18);
    // Counts bytes, not characters: 说明.txt has 6 characters but 10 bytes.
    fields.writeUInt16LE(path.length, 19);
    fields.writeUInt32LE(0o100644, 21);
    return [block(0x74, hasContent | nameIsUtf8, Buffer.concat([fields, path])), content];
  });
  return Buffer.concat([
    Buffer.from('Rar!\x1a\x07\x00', 'latin1'),
    block(0x73, 0, Buffer.alloc(6)),
    ...blocks,
    block(0x7b, 0x4000),
  ]);
}

const unix = 3;
const version = 20;
const asItIs = 0x30;
const hasContent = 0x8000;
const nameIsUtf8 = 0x0200;
/** 2026-05-01, as DOS writes times. */
const firstOfMay = ((46 << 25) | (5 << 21) | (1 << 16)) >>> 0;

function block(type: number, flags: number, fields = Buffer.alloc(0)): Buffer {
  const head = Buffer.alloc(7);
  head.writeUInt8(type, 2);
  head.writeUInt16LE(flags, 3);
  // The size covers head and fields, not the content behind them: 7 + 25 + 10 = 42 for 说明.txt.
  head.writeUInt16LE(head.length + fields.length, 5);
  const whole = Buffer.concat([head, fields]);
  // Comes last, because the checksum covers all bytes after its own two. Only the lower 16 bits of
  // the CRC-32 are kept.
  whole.writeUInt16LE(crc32(whole.subarray(2)) & 0xffff, 0);
  return whole;
}
