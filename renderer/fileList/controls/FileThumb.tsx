import { useEffect, useState } from 'react';
import type { FileKind } from '../kinds/fileKinds';
import { FileTypeIcon } from './FileTypeIcon';
import { useThumbRetry } from './useThumbRetry';
import './FileThumb.css';

interface FileThumbProps {
  src?: string;
  fallbackType?: FileKind;
  fallbackExt?: string;
  size?: number;
  variant?: 'inbox';
}

/** The small picture of a file; the icon of its kind where there is none, or none yet. */
export function FileThumb({ src, ...props }: FileThumbProps) {
  return src ? <Picture src={src} {...props} /> : <Icon {...props} />;
}

const Icon = ({ fallbackType, fallbackExt, size = 48, variant }: Omit<FileThumbProps, 'src'>) => (
  <FileTypeIcon type={fallbackType} ext={fallbackExt} size={size} variant={variant} />
);

/** In milliseconds. A request can't be taken back, and those that flew by would come first where a scroll ends. */
const timeToStay = 100;

function Picture({ src, ...props }: FileThumbProps & { src: string }) {
  const { retryKey, isShown, onError } = useThumbRetry(src);
  const [stays, setStays] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setStays, timeToStay, true);
    return () => clearTimeout(timer);
  }, []);
  if (!isShown) return <Icon {...props} />;
  const { size = 48 } = props;
  return (
    <img
      key={retryKey}
      className="file-thumb"
      src={stays ? src : undefined}
      alt=""
      width={size}
      height={size}
      loading="lazy"
      decoding="async"
      draggable={false}
      onError={onError}
    />
  );
}
