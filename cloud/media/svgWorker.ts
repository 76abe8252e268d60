import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import type { SvgOrder } from './drawSvg';
import { toWebp } from './toWebp';

/** As bytes without a place on the disk, so that it can't draw other files into itself. */
async function draw({ file, size }: SvgOrder): Promise<Uint8Array> {
  const content = await readFile(file);
  const { width = 1, height = 1 } = await sharp(content).metadata();
  // Drawn as large as it is shown.
  const density = Math.min(2400, Math.max(72, (72 * 1600) / Math.max(width, height)));
  return toWebp(sharp(content, { density }), size);
}

process.on('message', async (order: SvgOrder) => {
  process.send!(await draw(order).catch(() => null));
});
// Also in the middle of a picture.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'));
process.send!('ready');
