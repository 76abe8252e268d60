import { memo, type ReactNode } from 'react';
import { Checkbox, EllipsisText, joinClasses, MarkedText } from '../../kit';
import type { FileRow } from '../kinds/fileRow';
import { type FileColumn, usualColumns } from './columns';
import { FileFavButton } from './FileFavButton';
import { FileThumb } from './FileThumb';
import { entryAttributes, type FileEntryProps } from './fileEntry';
import { gridRoles } from './gridRoles';
import './FileListRow.css';

export interface FileListRowProps
  extends FileEntryProps,
    Pick<FileRow, 'timeText' | 'typeText' | 'sizeText'> {
  columns?: readonly FileColumn[];
  /** Who has put it into a share group. */
  sharerText?: string;
  /** Stands out in the name. */
  keyword?: string;
  /** Stands under the name and belongs to the row. */
  below?: ReactNode;
}

export const FileListRow = memo(function FileListRow(props: FileListRowProps) {
  const { id, name, keyword = '', favorited = false, selected = false, onToggle, onFavorite } = props;
  const texts = {
    modifyTime: props.progressSlot || props.timeText,
    type: props.typeText,
    size: props.sizeText,
    sharer: props.sharerText && <EllipsisText text={props.sharerText} />,
  };
  return (
    <div
      {...entryAttributes(props)}
      {...gridRoles.row}
      className={joinClasses(
        'file-row',
        props.dimmed && 'file-row--dimmed',
        props.dropHighlight && 'file-row--drop',
      )}
    >
      <span {...gridRoles.cell}>
        {onToggle && (
          <Checkbox
            tabIndex={-1}
            aria-label={name}
            checked={selected}
            onChange={checked => onToggle(id, checked)}
          />
        )}
      </span>
      <span {...gridRoles.cell} className="file-row__name">
        <FileThumb
          src={props.thumbSrc}
          fallbackType={props.fileTypeKind}
          fallbackExt={props.ext}
          variant={props.iconVariant}
          size={36}
        />
        {props.nameField || (
          <EllipsisText text={name} data-row-name>
            <MarkedText text={name} keyword={keyword} />
          </EllipsisText>
        )}
        {onFavorite && <FileFavButton favorited={favorited} onToggle={() => onFavorite(id)} />}
      </span>
      {(props.columns ?? usualColumns).map(column => (
        <span key={column} {...gridRoles.cell}>
          {texts[column]}
        </span>
      ))}
      {props.below && (
        <div {...gridRoles.cell} className="file-row__below">
          {props.below}
        </div>
      )}
    </div>
  );
});
