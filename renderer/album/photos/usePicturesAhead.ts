import { useEffect } from 'react';
import { imagePrefetch } from '../../fileList/kinds/ImagePrefetch';
import type { ListRows } from '../../fileList/rows/useListRows';
import { nearestFirst } from '../../preview/nearestFirst';
import type { AlbumPhoto } from '../records';

/** In milliseconds. A list that moves has enough to do with the pictures that it shows. */
const restBeforeLoading = 500;

/** Loads the pictures of these rows before somebody scrolls there, once the list rests. */
export function usePicturesAhead(rows: ListRows<AlbumPhoto>, { start, end }: { start: number; end: number }) {
  useEffect(() => {
    let stop = () => {};
    const timer = setTimeout(() => {
      const near = Array.from({ length: end - start }, (_, offset) => rows.itemAt(start + offset).thumbUrl);
      stop = imagePrefetch.enqueue(nearestFirst(near, Math.floor(near.length / 2)));
    }, restBeforeLoading);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [rows, start, end]);
}
