import { memo } from 'react';
import type { PhotoViewProps } from './photoView';

/** All photos of the account along a time line. */
export const AllPhotosTab = memo(function AllPhotosTab(_view: PhotoViewProps) {
  return <div className="photo-view" />;
});
