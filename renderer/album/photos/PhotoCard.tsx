import { memo } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { Checkbox, joinClasses } from '../../kit';
import type { AlbumPhoto } from '../records';
import './PhotoCard.css';

interface PhotoCardProps {
  id: string;
  photo: AlbumPhoto;
  selected: boolean;
  /** On its way out of the list. */
  dimmed: boolean;
  onToggle: (id: string) => void;
}

/** A plain click anywhere on it opens it. */
export const PhotoCard = memo(function PhotoCard({ id, photo, selected, dimmed, onToggle }: PhotoCardProps) {
  const { filename, thumbUrl } = photo;
  return (
    <div
      {...entryAttributes({ id, selected })}
      {...gridRoles.cell}
      data-row-name
      className={joinClasses('photo-card', dimmed && 'photo-card--dimmed')}
      title={filename}
    >
      <FileThumb src={thumbUrl} fallbackExt={filename.split('.').at(-1)} size={thumbUrl ? 128 : 64} />
      <Checkbox tabIndex={-1} aria-label={filename} checked={selected} onChange={() => onToggle(id)} />
    </div>
  );
});
