import { memo, type ReactNode } from 'react';
import type { FileRow } from '../../files/kinds/fileRow';
import { Checkbox, EllipsisText, joinClasses } from '../../kit';
import { FileFavButton } from './FileFavButton';
import { FileThumb } from './FileThumb';
import type { FileEntryProps } from './fileEntry';
import './FileListRow.css';

interface FileListRowProps extends FileEntryProps, Pick<FileRow, 'timeText' | 'typeText' | 'sizeText'> {
  /** Takes the place of the time while the file is opened or loaded. */
  progressSlot?: ReactNode;
}

export const FileListRow = memo(function FileListRow(props: FileListRowProps) {
  const { id, name, favorited = false, selected, onToggle, onFavorite } = props;
  return (
    <div
      className={joinClasses(
        'file-row',
        props.dimmed && 'file-row--dimmed',
        props.dropHighlight && 'file-row--drop',
      )}
      role="row"
      tabIndex={0}
      aria-selected={selected}
      data-row-id={id}
      draggable={props.draggable}
    >
      <span role="gridcell">
        <Checkbox aria-label={name} checked={selected} onChange={checked => onToggle(id, checked)} />
      </span>
      <span role="gridcell" className="file-row__name">
        <FileThumb
          src={props.thumbSrc}
          fallbackType={props.fileTypeKind}
          fallbackExt={props.ext}
          variant={props.iconVariant}
          size={36}
        />
        {props.nameField ?? <EllipsisText text={name} data-row-name />}
        {onFavorite && <FileFavButton favorited={favorited} onToggle={() => onFavorite(id)} />}
      </span>
      <span role="gridcell">{props.progressSlot ?? props.timeText}</span>
      <span role="gridcell">{props.typeText}</span>
      <span role="gridcell">{props.sizeText}</span>
    </div>
  );
});
