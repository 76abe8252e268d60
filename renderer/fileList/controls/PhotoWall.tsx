import { useLayoutEffect, useRef, useState } from 'react';
import { FileThumb } from './FileThumb';
import { photoWallLayout } from './photoWallLayout';
import './PhotoWall.css';

interface PhotoWallProps {
  thumbs: { id: string; name: string; src?: string; fallbackExt?: string }[];
  /** May be more than there are thumbs. */
  totalCount: number;
  thumbSize?: number;
  gap?: number;
  maxVisible?: number;
  /** Without it the pictures only show. */
  onCellClick?: (id: string) => void;
}

/** One row of pictures, and how many more there are. */
export function PhotoWall({
  thumbs,
  totalCount,
  thumbSize = 64,
  gap = 8,
  maxVisible = 8,
  onCellClick,
}: PhotoWallProps) {
  const wall = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const element = wall.current!;
    const measure = () => setWidth(element.clientWidth);
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, []);

  const { shown, rest } = photoWallLayout({ width, totalCount, thumbSize, gap, maxVisible });
  return (
    <div ref={wall} className="photo-wall" style={{ gap }}>
      {thumbs.slice(0, shown).map(({ id, name, src, fallbackExt }) => {
        const picture = (
          <FileThumb src={src} fallbackType="image" fallbackExt={fallbackExt} size={thumbSize} />
        );
        return onCellClick ? (
          <button
            key={id}
            type="button"
            className="photo-wall__cell"
            // Keys open the first picture with the row, and lead on from there; Tab would have to pass them all.
            tabIndex={-1}
            aria-label={name}
            onClick={() => onCellClick(id)}
          >
            {picture}
          </button>
        ) : (
          <span key={id} className="photo-wall__cell">
            {picture}
          </span>
        );
      })}
      {rest > 0 && (
        <span className="photo-wall__rest" style={{ width: thumbSize - 8, height: thumbSize - 8 }}>
          {thumbs[shown]?.src && <FileThumb src={thumbs[shown].src} size={thumbSize - 8} />}
          <span>+{rest}</span>
        </span>
      )}
    </div>
  );
}
