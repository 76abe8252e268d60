import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { joinClasses } from '../kit';
import { PreviewNotice } from './PreviewLayer';
import { scaleAfterWheel } from './pictureScale';
import { useDragOffset } from './useDragOffset';
import './ImagePreview.css';

export interface PictureView {
  scale: number;
  /** In degrees. */
  rotation: number;
  /** In pixels of the screen. */
  offset: { x: number; y: number };
}

interface ImagePreviewProps extends PictureView {
  src: string;
  fileName: string;
  /** From where the next picture comes: 1 from the right, −1 from the left. */
  direction: 1 | -1;
  /** Stands there until the first picture has come. */
  placeholderSrc?: string;
  /** Stands there when the picture doesn't come. */
  failure: ReactNode;
  onScaleChange: (scale: number) => void;
  onOffsetChange: (offset: PictureView['offset']) => void;
  /** A click beside the picture. */
  onClickBeside: () => void;
}

/** In milliseconds. */
const slideTime = 120;

/** A picture that can be moved, turned and made larger. The one before makes way when the next has come. */
export function ImagePreview(props: ImagePreviewProps) {
  const { src, fileName, scale, rotation, offset, direction, placeholderSrc, onScaleChange } = props;
  const [done, setDone] = useState<{ src: string; isShown: boolean }>();
  const [leaving, setLeaving] = useState<{ src: string; style: CSSProperties }>();
  const drag = useDragOffset(offset, props.onOffsetChange);
  const box = useRef<HTMLDivElement>(null);
  const pressedBeside = useRef(false);

  // The pointer moves the picture as the eye sees it, however it is turned and scaled.
  const style = {
    transform: `translate(${offset.x}px, ${offset.y}px) rotate(${rotation}deg) scale(${scale})`,
  };
  const isDone = done?.src === src;
  const isShown = isDone && done.isShown;

  const drawn = useRef<{ src: string; style: CSSProperties }>(undefined);
  useLayoutEffect(() => {
    const before = drawn.current;
    // Who leafs quickly sees the last picture that had come.
    if (before && before.src !== src && done?.src === before.src)
      setLeaving(done.isShown ? before : undefined);
    drawn.current = { src, style };
  });

  const finish = (isShown: boolean) => setDone({ src, isShown });
  useEffect(() => {
    if (!isDone || !leaving) return;
    const timer = setTimeout(setLeaving, isShown ? slideTime : 0, undefined);
    return () => clearTimeout(timer);
  }, [isDone, isShown, leaving]);

  const zoom = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    onScaleChange(scaleAfterWheel(scale, event.deltaY));
  });
  useEffect(() => {
    const element = box.current!;
    const listen = (event: WheelEvent) => zoom(event);
    element.addEventListener('wheel', listen, { passive: false });
    return () => element.removeEventListener('wheel', listen);
  }, []);

  const isFailed = !src || (isDone && !isShown);
  const showsPlaceholder = !isDone && !leaving && placeholderSrc && placeholderSrc !== src;
  const isBeside = (event: MouseEvent) => !(event.target as Element).closest('img, button, .preview-guide');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the toolbar and keys do the same
    // biome-ignore lint/a11y/useKeyWithClickEvents: so does Escape
    <div
      ref={box}
      className={joinClasses('image-preview', drag.isDragging && 'image-preview--dragged')}
      style={{ '--image-preview-side': direction } as CSSProperties}
      onMouseDown={event => {
        pressedBeside.current = isBeside(event);
        drag.start(event);
      }}
      onClick={event => {
        // The second click of the two that opened the picture may land here.
        const isFirst = event.detail === 1;
        if (isFirst && pressedBeside.current && isBeside(event) && !drag.hasMoved()) props.onClickBeside();
      }}
    >
      {leaving && (
        <div className={joinClasses('image-preview__layer', isDone && 'image-preview__layer--leaving')}>
          <img src={leaving.src} alt="" style={leaving.style} draggable={false} />
        </div>
      )}
      {showsPlaceholder && (
        <div className="image-preview__layer image-preview__layer--placeholder">
          <img src={placeholderSrc} alt="" style={style} draggable={false} />
        </div>
      )}
      {isFailed ? (
        <PreviewNotice>{props.failure}</PreviewNotice>
      ) : (
        <div
          key={src}
          className={joinClasses(
            'image-preview__layer',
            !isShown && 'image-preview__layer--waiting',
            isShown && leaving && 'image-preview__layer--entering',
          )}
        >
          <img
            // One that the browser has already is shown at once.
            ref={image => void (!isDone && image?.complete && image.naturalWidth > 0 && finish(true))}
            src={src}
            alt={fileName}
            style={style}
            draggable={false}
            onLoad={() => finish(true)}
            onError={() => finish(false)}
          />
        </div>
      )}
    </div>
  );
}
