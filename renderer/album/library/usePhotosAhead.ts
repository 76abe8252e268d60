import { useEffect } from 'react';
import { imagePrefetch } from '../../fileList/kinds/ImagePrefetch';
import { useService } from '../../foundation/container/useService';
import { whenStarted } from '../../foundation/page/whenStarted';
import { albumServiceToken } from './AlbumService';

/** They fill a usual window. */
const firstPictures = 50;

/** Brings the photos of the last time before somebody goes to them, so that they show at once. */
export function usePhotosAhead(): void {
  const { prepare } = useService(albumServiceToken);
  useEffect(() => {
    let giveUp = () => {};
    const stop = whenStarted(() => {
      const pictures = prepare()
        .slice(0, firstPictures)
        .map(({ thumbUrl }) => thumbUrl);
      giveUp = imagePrefetch.enqueue(pictures);
    });
    return () => {
      stop();
      giveUp();
    };
  }, [prepare]);
}
