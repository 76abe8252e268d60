import { useEffect, useEffectEvent, useRef } from 'react';
import { createPortal } from 'react-dom';
import { FileKindPicture } from '../../../kit';
import './UploadFlight.css';

/** In the window. */
export interface Point {
  x: number;
  y: number;
}

const iconSize = 28;
/** In milliseconds. */
const duration = 700;
const popDuration = 400;
const received = 'hb-icon-sidebar__item--received';

/** A file that flies from a button to 传输 in the side bar, where the new uploads are. */
export function UploadFlight({ from, onEnd }: { from: Point; onEnd: () => void }) {
  const icon = useRef<HTMLDivElement>(null);
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    const entry = document.getElementById('hb-icon-sidebar-item-transfer');
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (!entry || isCalm) return end();
    const { left, top, width, height } = entry.getBoundingClientRect();
    const way = `${left + width / 2 - from.x}px, ${top + height / 2 - from.y}px`;
    const flight = icon.current!.animate(
      { transform: ['none', `translate(${way}) scale(0.2)`] },
      { duration, easing: 'cubic-bezier(0.4, 0.08, 0.2, 1)', fill: 'forwards' },
    );
    icon.current!.animate({ opacity: [1, 0.15] }, { duration, easing: 'ease-out', fill: 'forwards' });
    flight.onfinish = () => {
      entry.classList.add(received);
      setTimeout(() => entry.classList.remove(received), popDuration);
      end();
    };
    return () => flight.cancel();
  }, [from]);
  return createPortal(
    <div ref={icon} className="upload-flight" style={{ left: from.x, top: from.y }}>
      <FileKindPicture kind="document" size={iconSize} />
    </div>,
    document.body,
  );
}
