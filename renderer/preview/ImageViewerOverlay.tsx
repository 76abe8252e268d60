import { useEffect, useEffectEvent, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { imagePrefetch } from '../fileList/kinds/ImagePrefetch';
import { viewerImageUrl } from '../foundation/helpers/thumbUrl';
import { ImagePreview, type PictureView } from './ImagePreview';
import { nearestFirst } from './nearestFirst';
import { GuideDownload, type GuideDownloadProps, PreviewGuide } from './PreviewGuide';
import { PreviewLayer } from './PreviewLayer';
import { PreviewToolbar } from './PreviewToolbar';
import { scaleAfterButton } from './pictureScale';

interface ImageViewerOverlayProps extends Pick<GuideDownloadProps, 'onDownload'> {
  /** In the order in which they are leafed through. */
  pictures: readonly DiskItem[];
  initialIndex: number;
  /** Hears which picture was seen last. */
  onClose: (last: DiskItem) => void;
}

const asItIs: PictureView = { scale: 1, rotation: 0, offset: { x: 0, y: 0 } };
/** Of the pictures that are looked at next, most likely first. */
const neighbours = [1, -1, 2];

const addressOf = (item: DiskItem | undefined) => viewerImageUrl(item?.thumbUrl);

/** Pictures of a list, one at a time. */
export function ImageViewerOverlay({ pictures, initialIndex, onDownload, onClose }: ImageViewerOverlayProps) {
  const [place, setPlace] = useState<{ index: number; direction: 1 | -1 }>({
    index: initialIndex,
    direction: 1,
  });
  const [view, setView] = useState(asItIs);
  const { index, direction } = place;
  const item = pictures[index]!;
  const close = () => onClose(item);
  const change = (changes: Partial<PictureView>) => setView(before => ({ ...before, ...changes }));

  const leaf = (step: 1 | -1) => {
    if (!pictures[index + step]) return;
    setPlace({ index: index + step, direction: step });
    setView(asItIs);
  };

  useEffect(() => {
    for (const step of neighbours) imagePrefetch.prefetch(addressOf(pictures[index + step]));
  }, [pictures, index]);
  useEffect(
    () => imagePrefetch.enqueue(nearestFirst(pictures, initialIndex).map(addressOf)),
    [pictures, initialIndex],
  );

  const press = useEffectEvent(({ key }: KeyboardEvent) => {
    if (key === 'ArrowLeft') leaf(-1);
    if (key === 'ArrowRight') leaf(1);
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event);
    // Before the layer, which keeps arrows to itself.
    addEventListener('keydown', listen, true);
    return () => removeEventListener('keydown', listen, true);
  }, []);

  return (
    <PreviewLayer title={item.name} onClose={close}>
      <ImagePreview
        {...view}
        src={addressOf(item) ?? ''}
        placeholderSrc={item.thumbUrl}
        fileName={item.name}
        direction={direction}
        onScaleChange={scale => change({ scale })}
        onOffsetChange={offset => change({ offset })}
        onClickBeside={close}
        failure={
          <>
            <PreviewGuide item={item} />
            <GuideDownload item={item} onDownload={onDownload} onClose={close} />
          </>
        }
      />
      <PreviewToolbar
        scale={view.scale}
        hasPrev={index > 0}
        hasNext={index < pictures.length - 1}
        onPrev={() => leaf(-1)}
        onNext={() => leaf(1)}
        onZoomIn={() => change({ scale: scaleAfterButton(view.scale, 1) })}
        onZoomOut={() => change({ scale: scaleAfterButton(view.scale, -1) })}
        // Never back to 0: it turns the short way.
        onRotateLeft={() => change({ rotation: view.rotation - 90 })}
        onReset={() => setView(asItIs)}
      />
    </PreviewLayer>
  );
}
