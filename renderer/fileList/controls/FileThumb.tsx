import type { FileKind } from '../kinds/fileKinds';
import { FileTypeIcon } from './FileTypeIcon';
import { useStay } from './useStay';
import { useThumbRetry } from './useThumbRetry';
import './FileThumb.css';

interface FileThumbProps {
  src?: string;
  fallbackType?: FileKind;
  fallbackExt?: string;
  size?: number;
  /** That of the icon, if it is another one. */
  iconSize?: number;
  variant?: 'inbox';
}

/** The small picture of a file; the icon of its kind where there is none, or none yet. */
export function FileThumb({ src, ...props }: FileThumbProps) {
  return src ? <Picture src={src} {...props} /> : <Icon {...props} />;
}

const Icon = ({ fallbackType, fallbackExt, size = 48, iconSize = size, variant }: FileThumbProps) => (
  <FileTypeIcon type={fallbackType} ext={fallbackExt} size={iconSize} variant={variant} />
);

function Picture({ src, ...props }: FileThumbProps & { src: string }) {
  const { retryKey, isShown, onError } = useThumbRetry(src);
  const stays = useStay();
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
