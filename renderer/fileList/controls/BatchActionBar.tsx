import { useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, type IconId, joinClasses, Menu, Tooltip } from '../../kit';
import './BatchActionBar.css';

export interface BatchAction {
  key: string;
  label: string;
  icon: IconId;
  disabled?: boolean;
  /** A tip, such as why the action is disabled. */
  title?: string;
  onClick: () => void;
}

interface BatchActionBarProps {
  selectedCount: number;
  actions: BatchAction[];
  /** Stand in a menu. */
  moreActions?: BatchAction[];
  /** All rows that are there are selected. */
  selectAll?: boolean;
  /** More rows are to come, so these aren't all. */
  hasMore?: boolean;
  selectAllDisabled?: boolean;
  onSelectAllChange: (selectAll: boolean) => void;
  onCancel: () => void;
}

/** In milliseconds. */
const longestDoubleClick = 500;

/** Floats over the lower edge of the page, which has to be positioned, while something is selected. */
export const BatchActionBar = (props: BatchActionBarProps) =>
  props.selectedCount > 0 &&
  props.actions.length + (props.moreActions?.length ?? 0) > 0 && <Bar {...props} />;

function Bar(props: BatchActionBarProps) {
  const { selectedCount, actions, moreActions = [], selectAll = false, hasMore = false } = props;
  // The first click of a double-click brings the bar up, and the second is still meant for the row below.
  const [isArriving, setArriving] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setArriving(false), longestDoubleClick);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className={joinClasses('batch-bar', isArriving && 'batch-bar--arriving')}>
      {/* The bar is dark in both themes, and so are the controls on it. */}
      <div className="batch-bar__tools" role="toolbar" data-theme="dark">
        <Checkbox
          aria-label={translate('全选')}
          checked={selectAll && !hasMore}
          mixed={!selectAll || hasMore}
          disabled={props.selectAllDisabled}
          onChange={() => props.onSelectAllChange(!selectAll)}
        />
        <span className="batch-bar__count">
          {translate('已选择\u00A0{{selectedCount}}\u00A0项', { selectedCount })}
        </span>
        {actions.map(({ key, label, icon, disabled, title, onClick }) => (
          <Tooltip key={key} text={title}>
            <Button variant="text" icon={icon} disabled={disabled} onClick={onClick}>
              {label}
            </Button>
          </Tooltip>
        ))}
        {moreActions.length > 0 && <MoreActions actions={moreActions} />}
        <Button variant="text" className="batch-bar__cancel" onClick={props.onCancel}>
          {translate('取消选择')}
        </Button>
      </div>
    </div>
  );
}

function MoreActions({ actions }: { actions: BatchAction[] }) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button
        ref={button}
        variant="text"
        icon="more"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {translate('更多')}
      </Button>
      <Menu open={open} anchor={button} items={actions} onClose={() => setOpen(false)} />
    </>
  );
}
