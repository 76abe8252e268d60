import { memo } from 'react';
import { Checkbox, EllipsisText, joinClasses } from '../../kit';
import { FileFavButton } from './FileFavButton';
import { FileThumb } from './FileThumb';
import { entryAttributes, type FileEntryProps } from './fileEntry';
import { gridRoles } from './gridRoles';
import './FileGridCard.css';

export const FileGridCard = memo(function FileGridCard(props: FileEntryProps) {
  const { id, name, favorited = false, selected = false, onToggle, onFavorite } = props;
  return (
    <div
      {...entryAttributes(props)}
      {...gridRoles.cell}
      className={joinClasses(
        'file-card',
        props.dimmed && 'file-card--dimmed',
        props.dropHighlight && 'file-card--drop',
      )}
    >
      <FileThumb
        src={props.thumbSrc}
        fallbackType={props.fileTypeKind}
        fallbackExt={props.ext}
        variant={props.iconVariant}
        size={96}
      />
      {props.progressSlot || props.nameField || (
        <EllipsisText className="file-card__name" text={name} data-row-name />
      )}
      {onToggle && (
        <Checkbox
          tabIndex={-1}
          aria-label={name}
          checked={selected}
          onChange={checked => onToggle(id, checked)}
        />
      )}
      {onFavorite && <FileFavButton favorited={favorited} onToggle={() => onFavorite(id)} />}
    </div>
  );
});
