import { memo } from 'react';
import { Checkbox, EllipsisText, joinClasses } from '../../kit';
import { FileFavButton } from './FileFavButton';
import { FileThumb } from './FileThumb';
import type { FileEntryProps } from './fileEntry';
import './FileGridCard.css';

export const FileGridCard = memo(function FileGridCard(props: FileEntryProps) {
  const { id, name, favorited = false, selected, onToggle, onFavorite } = props;
  return (
    <div
      className={joinClasses(
        'file-card',
        props.dimmed && 'file-card--dimmed',
        props.dropHighlight && 'file-card--drop',
      )}
      role="option"
      tabIndex={0}
      aria-selected={selected}
      data-row-id={id}
      draggable={props.draggable}
    >
      <FileThumb
        src={props.thumbSrc}
        fallbackType={props.fileTypeKind}
        fallbackExt={props.ext}
        variant={props.iconVariant}
        size={96}
      />
      {props.nameField ?? <EllipsisText className="file-card__name" text={name} data-row-name />}
      <Checkbox aria-label={name} checked={selected} onChange={checked => onToggle(id, checked)} />
      {onFavorite && <FileFavButton favorited={favorited} onToggle={() => onFavorite(id)} />}
    </div>
  );
});
