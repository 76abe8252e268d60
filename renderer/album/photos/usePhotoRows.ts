import { useMemo } from 'react';
import { type ListRows, useSelectedRows } from '../../fileList/rows/useListRows';
import { type AlbumPhoto, photoKey } from '../records';
import { photoLines } from './photoLines';
import { groupPhotosByDate } from './photoSections';
import type { PhotoViewProps } from './photoView';

export type PhotoRows = ReturnType<typeof usePhotoRows>;

/** The photos as a view shows them, by their dates, and which of them are selected. */
export function usePhotoRows(photos: readonly AlbumPhoto[], view: PhotoViewProps) {
  const { viewMode, dateGranularity, groupCollapse } = view;
  const sections = useMemo(() => groupPhotosByDate(photos, dateGranularity), [photos, dateGranularity]);
  const lines = useMemo(
    () => photoLines(sections, { viewMode, groupCollapse }),
    [sections, viewMode, groupCollapse],
  );
  const rows = useMemo(() => rowsOf(sections.flatMap(({ photos }) => photos)), [sections]);
  const unfolded = useMemo(() => {
    const unfolded = lines.filter(({ kind }) => kind === 'photos');
    return unfolded.length < sections.length
      ? rowsOf(unfolded.flatMap(({ section }) => section.photos))
      : rows;
  }, [lines, sections, rows]);
  return { lines, rows, unfolded, ...useSelectedRows(rows) };
}

const rowsOf = (photos: readonly AlbumPhoto[]): ListRows<AlbumPhoto> => ({
  count: photos.length,
  itemAt: index => photos[index]!,
  idAt: index => photoKey(photos[index]!),
});
