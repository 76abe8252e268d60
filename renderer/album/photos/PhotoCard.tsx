import { memo, useState } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { Checkbox, joinClasses } from '../../kit';
import type { AlbumPhoto } from '../records';
import './PhotoCard.css';

interface PhotoCardProps {
  id: string;
  photo: AlbumPhoto;
  rowIndex: number;
  columnIndex: number;
  selected: boolean;
  /** On its way out of the list. */
  dimmed: boolean;
  onToggle: (id: string) => void;
}

/** A plain click anywhere on it opens it. */
export const PhotoCard = memo(function PhotoCard({ photo, dimmed, onToggle, ...place }: PhotoCardProps) {
  const { filename, thumbUrl } = photo;
  const { id, selected } = place;
  // A box in every card would double the work of a fast scroll.
  const [isUsed, setUsed] = useState(false);
  const use = () => setUsed(true);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the role comes with the attributes of cells
    <div
      {...entryAttributes(place)}
      {...gridRoles.cell}
      data-row-name
      className={joinClasses('photo-card', dimmed && 'photo-card--dimmed')}
      title={filename}
      onPointerEnter={use}
      onFocus={use}
    >
      <FileThumb src={thumbUrl} fallbackExt={filename.split('.').at(-1)} size={128} iconSize={64} />
      {(isUsed || selected) && (
        <Checkbox tabIndex={-1} aria-label={filename} checked={selected} onChange={() => onToggle(id)} />
      )}
    </div>
  );
});
