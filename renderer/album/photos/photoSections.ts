import { localDate } from '../../../common/localTime';
import { compareNames, type SortField, type SortSpec } from '../../fileList/kinds/itemOrder';
import { translate } from '../../foundation/i18n/i18n';
import { type AlbumPhoto, photoTime } from '../records';
import type { DateGranularity } from './photoView';

/** The photos of a year, a month or a day. */
export interface DateSection {
  label: string;
  /** The newest first. */
  photos: readonly AlbumPhoto[];
}

interface GrowingSection {
  label: string;
  photos: AlbumPhoto[];
  /** When the last one was taken. */
  last: number;
  isOrdered: boolean;
}

/** The newest date first. Photos of one moment keep the order of the list. */
export function groupPhotosByDate(
  photos: readonly AlbumPhoto[],
  granularity: DateGranularity,
): DateSection[] {
  const sections = new Map<string, GrowingSection>();
  let section: GrowingSection | undefined;
  let span = { start: 0, end: 0 };
  for (const photo of photos) {
    const time = photoTime(photo);
    // The calendar is slow to ask, and neighbours mostly share a date.
    if (!section || time < span.start || time >= span.end) {
      span = spanAround(time, granularity);
      const label = labelOf(time, granularity);
      section = sections.get(label) ?? { label, photos: [], last: Infinity, isOrdered: true };
      sections.set(label, section);
    }
    if (section.last < time) section.isOrdered = false;
    section.last = time;
    section.photos.push(photo);
  }
  for (const { photos, isOrdered } of sections.values()) if (!isOrdered) photos.sort(newestFirst);
  return [...sections.values()].sort((a, b) => newestFirst(a.photos[0]!, b.photos[0]!));
}

const comparisons: Partial<Record<SortField, (a: AlbumPhoto, b: AlbumPhoto) => number>> = {
  name: (a, b) => compareNames(a.filename, b.filename),
  size: (a, b) => a.fileSize - b.fileSize,
};

/** The same dates, but each with its photos in this order. */
export function sortPhotos(sections: DateSection[], { sortBy, sortDir }: SortSpec): DateSection[] {
  const direction = sortDir === 'asc' ? 1 : -1;
  // They come with the newest first.
  if (sortBy === 'modifyTime' && sortDir === 'desc') return sections;
  const compare = comparisons[sortBy ?? 'modifyTime'] ?? ((a, b) => photoTime(a) - photoTime(b));
  return sections.map(({ label, photos }) => ({
    label,
    photos: photos.toSorted((a, b) => direction * compare(a, b)),
  }));
}

const newestFirst = (a: AlbumPhoto, b: AlbumPhoto) => photoTime(b) - photoTime(a);

function labelOf(time: number, granularity: DateGranularity): string {
  if (granularity === 'year') return translate('{{year}}年', { year: new Date(time).getFullYear() });
  return localDate(time).slice(0, granularity === 'month' ? -3 : undefined);
}

function spanAround(time: number, granularity: DateGranularity) {
  const start = new Date(time);
  start.setHours(0, 0, 0, 0);
  if (granularity !== 'day') start.setDate(1);
  if (granularity === 'year') start.setMonth(0);
  const end = new Date(start);
  if (granularity === 'year') end.setFullYear(end.getFullYear() + 1);
  else if (granularity === 'month') end.setMonth(end.getMonth() + 1);
  else end.setDate(end.getDate() + 1);
  return { start: start.getTime(), end: end.getTime() };
}
