import { memo } from 'react';
import type { PhotoViewProps } from './photoView';

interface AlbumGroupPhotosViewProps extends PhotoViewProps {
  /** To all albums. */
  onBack: () => void;
}

/** The photos of the open album. */
export const AlbumGroupPhotosView = memo(function AlbumGroupPhotosView(_view: AlbumGroupPhotosViewProps) {
  return <div className="photo-view" />;
});
