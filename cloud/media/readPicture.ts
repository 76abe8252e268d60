import ExifReader from 'exifreader';
import type { PictureFacts } from '../store/PictureTable';
import { openPicture } from './openPicture';

/** How large a picture is, and when it was taken. Nothing is known about videos, drawings and damaged files. */
export async function readPicture(file: string): Promise<PictureFacts> {
  try {
    const { autoOrient, exif } = await openPicture(file).metadata();
    return { ...autoOrient, taken: dateIn(exif) };
  } catch {
    return { width: null, height: null, taken: 0 };
  }
}

/** 0 without a valid date. */
function dateIn(exif: Buffer = Buffer.alloc(0)): number {
  try {
    // Most formats say once more that this is EXIF, which the reader doesn't expect.
    const start = exif.toString('latin1', 0, 6) === 'Exif\0\0' ? 6 : 0;
    const { DateTimeOriginal, DateTimeDigitized } = ExifReader.load(exif.subarray(start));
    return timeOf(DateTimeOriginal?.description) || timeOf(DateTimeDigitized?.description);
  } catch {
    return 0;
  }
}

/** A camera knows no time zone: noon stays noon. One without a clock writes zeros. */
function timeOf(written = ''): number {
  const [, date, time] = /^(\d{4}:\d\d:\d\d) (\d\d:\d\d:\d\d)/.exec(written) ?? [];
  return Date.parse(`${date?.replaceAll(':', '-')}T${time}`) || 0;
}
