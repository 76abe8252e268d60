import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { joinClasses } from './joinClasses';
import './Loading.css';

const sizes = { small: 16, medium: 20, large: 32 };

/** A turning ring that fades out behind itself, in the colour and size of the text around it. */
export const LoadingRing = ({ size }: { size?: number }) => (
  <svg
    className="lu-loading__gradient lu-icon-loading"
    viewBox="0 0 12 12"
    width="1em"
    height="1em"
    style={{ fontSize: size }}
    aria-hidden="true"
  >
    <foreignObject x="0" y="0" width="12" height="12">
      <div className="lu-loading__gradient-conic" />
    </foreignObject>
  </svg>
);

interface LoadingProps {
  text?: string;
  size?: keyof typeof sizes;
  /** Milliseconds before anything shows, so that quick work doesn't flicker. */
  delay?: number;
  fullscreen?: boolean;
}

export function Loading({ text, size = 'medium', delay = 0, fullscreen = false }: LoadingProps) {
  const [shown, setShown] = useState(!delay);
  useEffect(() => {
    if (!delay) return;
    const timer = setTimeout(setShown, delay, true);
    return () => clearTimeout(timer);
  }, [delay]);
  if (!shown) return null;
  const content = (
    <div
      className={joinClasses('lu-loading', fullscreen && 'lu-loading--fullscreen')}
      role="status"
      aria-live="polite"
      aria-busy="true"
    >
      <LoadingRing size={sizes[size]} />
      {text && <span className="lu-loading__text">{text}</span>}
    </div>
  );
  return fullscreen ? createPortal(content, document.body) : content;
}
