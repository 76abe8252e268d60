import { readFile } from 'node:fs/promises';

const pngStart = Buffer.from('89504e470d0a1a0a', 'hex');

/** The PNG pictures in an icon file, or the one that the file itself is. */
export async function pngsIn(file: string): Promise<Buffer[]> {
  const data = await readFile(file);
  if (isPng(data)) return [data];
  // An ICO file begins with a table: six bytes, then sixteen for each picture, whose size and place come last.
  const count = data.readUInt32LE(0) === 0x10000 ? data.readUInt16LE(4) : 0;
  const pictures = Array.from({ length: count }, (_, index) => {
    const entry = 6 + index * 16;
    const start = data.readUInt32LE(entry + 12);
    return data.subarray(start, start + data.readUInt32LE(entry + 8));
  });
  return pictures.filter(isPng);
}

function isPng(data: Buffer): boolean {
  return data.subarray(0, pngStart.length).equals(pngStart);
}
