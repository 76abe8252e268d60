import { memo } from 'react';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { translate } from '../../foundation/i18n/i18n';
import { Checkbox, joinClasses } from '../../kit';
import type { DateSection } from './photoSections';
import './DateSectionHeader.css';

interface DateSectionHeaderProps {
  section: DateSection;
  height: number;
  rowIndex: number;
  /** More photos of this date are to come. */
  hasMore: boolean;
  selected: ReadonlySet<string>;
  /** Selects these photos, or lets go of them. */
  onToggleGroup: (ids: string[], select: boolean) => void;
  /** Whether its photos are folded away; absent where they can't be. */
  isCollapsed?: boolean;
  onFold: (label: string) => void;
}

export const DateSectionHeader = memo(function DateSectionHeader(props: DateSectionHeaderProps) {
  const { section, height, rowIndex, hasMore, selected, onToggleGroup, isCollapsed, onFold } = props;
  const { label, photos } = section;
  const count = selected.size ? photos.filter(photo => selected.has(photo.key)).length : 0;
  const isAll = count === photos.length;
  // Among cards it is one of the cells of their row.
  const [outer, inner] = isCollapsed === undefined ? [gridRoles.row, gridRoles.cell] : [gridRoles.cell, {}];
  const toggle = () =>
    onToggleGroup(
      photos.map(({ key }) => key),
      !isAll,
    );
  return (
    <div
      {...{ ...outer, 'aria-rowindex': rowIndex }}
      className={joinClasses('date-heading', isCollapsed === undefined && 'date-heading--of-rows')}
      style={{ height }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the check box is the control, and answers Enter, too */}
      <span {...inner} className="date-heading__check" onKeyDown={event => event.key === 'Enter' && toggle()}>
        <Checkbox
          aria-label={translate('选择 {{label}} 的全部照片', { label })}
          checked={isAll && !hasMore}
          mixed={count > 0 && (!isAll || hasMore)}
          onChange={toggle}
        />
      </span>
      <span {...inner}>
        {isCollapsed === undefined ? (
          label
        ) : (
          <button
            type="button"
            className="date-heading__label"
            aria-expanded={!isCollapsed}
            // A key clicks as well, and counts no clicks.
            onClick={({ detail }) => detail === 0 && onFold(label)}
            onDoubleClick={() => onFold(label)}
          >
            {label}
          </button>
        )}
      </span>
    </div>
  );
});
