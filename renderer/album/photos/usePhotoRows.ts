import { useMemo } from 'react';
import type { SortField } from '../../fileList/kinds/itemOrder';
import { readSort } from '../../fileList/preferences';
import { type ListRows, useSelectedRows } from '../../fileList/rows/useListRows';
import { useUserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { usePlatform } from '../../foundation/platform/usePlatform';
import type { AlbumPhoto } from '../records';
import { photoLines } from './photoLines';
import { groupPhotosByDate, sortPhotos } from './photoSections';
import type { PhotoViewProps } from './photoView';

export type PhotoRows = ReturnType<typeof usePhotoRows>;

const sortFields: SortField[] = ['name', 'modifyTime', 'size'];

/**
 * The photos as a view shows them, by their dates, and which of them are selected. A list, unlike the grid, has the
 * order within a date that is stored under the key.
 */
export function usePhotoRows(photos: readonly AlbumPhoto[], view: PhotoViewProps, sortKey: string) {
  const { viewMode, dateGranularity, groupCollapse } = view;
  const platform = usePlatform();
  const storage = useUserScopedStorage() ?? platform.storage;
  // Reading it holds up the page, so the grid does without.
  const sort = useMemo(
    () => (viewMode === 'list' ? readSort(storage.getString(sortKey), sortFields) : undefined),
    [viewMode, storage, sortKey],
  );
  const dates = useMemo(() => groupPhotosByDate(photos, dateGranularity), [photos, dateGranularity]);
  const sections = useMemo(() => (sort ? sortPhotos(dates, sort) : dates), [dates, sort]);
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
  idAt: index => photos[index]!.key,
});
