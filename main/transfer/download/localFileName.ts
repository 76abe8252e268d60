import path from 'node:path';
import { cutToBytes } from '../../../common/cutToBytes';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';
import { checkpointEndings } from './checkpointFiles';

/** What a file system takes, less what the longest name of a checkpoint adds. */
const longestName = 255 - Math.max(...checkpointEndings.map(ending => ending.length));

const device = /^(CON|PRN|AUX|NUL|(COM|LPT)[1-9¹²³]|CONIN\$|CONOUT\$) *(\.|$)/i;

/** A cloud file's name as this system can have it. Throws when nothing is left of it. */
export function sanitizeFileName(name: string, platform = process.platform): string {
  let local = name.replace(/[/\0]/g, '_');
  if (platform === 'win32') {
    // biome-ignore lint/suspicious/noControlCharactersInRegex: Windows refuses them in names
    local = local.replace(/[\\:*?"<>|\x00-\x1f]/g, '_').replace(/[ .]+$/, '');
    if (device.test(local)) local = `_${local}`;
  }
  if (local === '' || local === '.' || local === '..')
    throw new DownloadTargetError('文件名无效', TransferErrorCode.TARGET_INVALID);
  return numberedName(local, 0);
}

/** "report(1).pdf" for the first copy of "report.pdf", its stem cut where the whole would be too long. */
export function numberedName(name: string, number: number): string {
  const { name: stem, ext } = path.parse(name);
  const copy = number ? `(${number})` : '';
  const cut = cutToBytes(stem, longestName - copy.length - Buffer.byteLength(ext));
  return cut ? cut + copy + ext : cutToBytes(name, longestName - copy.length) + copy;
}
