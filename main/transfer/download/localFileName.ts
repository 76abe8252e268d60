import { fitFileName, legalFileName } from '../../../common/fileNames';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';
import { checkpointEndings } from './checkpointFiles';

/** What a file system takes, less what the longest name of a checkpoint adds. */
const longestName = 255 - Math.max(...checkpointEndings.map(ending => ending.length));

/** A cloud file's name as this system can have it. Throws when nothing is left of it. */
export function sanitizeFileName(name: string, platform = process.platform): string {
  const local = legalFileName(name, platform === 'win32');
  if (!local) throw new DownloadTargetError('target/bad-name', TransferErrorCode.TARGET_INVALID);
  return numberedName(local, 0);
}

/** "report(1).pdf" for the first copy of "report.pdf". */
export const numberedName = (name: string, number: number): string =>
  fitFileName(name, longestName, number ? `(${number})` : '');
