import { type MouseEvent, useEffect, useMemo, useRef } from 'react';
import { rowIdOf } from '../../fileList/controls/rowEvents';
import { imagePrefetch } from '../../fileList/kinds/ImagePrefetch';
import { viewerImageUrl } from '../../foundation/helpers/thumbUrl';

/** In milliseconds; a pointer that only passes loads nothing. */
const timeOnPhoto = 150;

/**
 * Loads the photo under the pointer as large as it will be looked at. The answer is for the element that holds the
 * photos.
 */
export function useHoverPrefetch(thumbOf: (id: string) => string | undefined) {
  const newest = useRef(thumbOf);
  newest.current = thumbOf;
  const pointed = useRef<{ id?: string; timer?: ReturnType<typeof setTimeout> }>({});
  useEffect(() => () => clearTimeout(pointed.current.timer), []);
  return useMemo(() => {
    const load = (id: string) => imagePrefetch.prefetch(viewerImageUrl(newest.current(id)));
    const point = (id?: string) => {
      if (id === pointed.current.id) return;
      clearTimeout(pointed.current.timer);
      pointed.current = { id, timer: id === undefined ? undefined : setTimeout(load, timeOnPhoto, id) };
    };
    return {
      onMouseOver: ({ target }: MouseEvent) => point(rowIdOf(target)),
      onMouseLeave: () => point(),
    };
  }, []);
}
