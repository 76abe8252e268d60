import { memo, type ReactNode } from 'react';
import { Checkbox, EllipsisText, joinClasses, MarkedText, Tag } from '../../kit';
import { type FileColumn, usualColumns } from './columns';
import { FileFavButton } from './FileFavButton';
import { FileThumb } from './FileThumb';
import { entryAttributes, type FileEntryProps } from './fileEntry';
import { gridRoles } from './gridRoles';
import './FileListRow.css';

export interface FileListRowProps extends FileEntryProps {
  columns?: readonly FileColumn[];
  /** Who has put it into a share group. */
  sharerText?: string;
  /** Stands out in the name and the summary. */
  keyword?: string;
  /** A part of its text, beside the name. */
  summary?: string;
  /** What it is, where it might be taken for something else. */
  tag?: string;
  /** Stands under the name and belongs to the row. */
  below?: ReactNode;
}

export const FileListRow = memo(function FileListRow(props: FileListRowProps) {
  const {
    id,
    name,
    summary,
    keyword = '',
    favorited = false,
    selected = false,
    onToggle,
    onFavorite,
  } = props;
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
        {summary && (
          <EllipsisText className="file-row__summary" text={summary}>
            <MarkedText text={summary} keyword={keyword} />
          </EllipsisText>
        )}
        {props.tag && <Tag text={props.tag} />}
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
