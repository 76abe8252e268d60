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
/** In pixels. A hand isn't still between two clicks. */
const widestDoubleClick = 5;

/** Floats over the lower edge of the page, which has to be positioned, while something is selected. */
export function BatchActionBar(props: BatchActionBarProps) {
  const { selectedCount, actions, moreActions = [] } = props;
  const isShown = selectedCount > 0 && actions.length + moreActions.length > 0;
  // The first click of a double-click brings the bar up, and the second is still meant for the row below.
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    if (!isShown) return;
    const timer = setTimeout(setReady, longestDoubleClick, true);
    const way = { x: 0, y: 0 };
    const follow = ({ movementX, movementY }: PointerEvent) => {
      way.x += movementX;
      way.y += movementY;
      if (Math.hypot(way.x, way.y) > widestDoubleClick) setReady(true);
    };
    window.addEventListener('pointermove', follow);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointermove', follow);
      setReady(false);
    };
  }, [isShown]);
  return (
    <div className={joinClasses('batch-bar', isShown && 'batch-bar--shown', isReady && 'batch-bar--ready')}>
      {/* The bar is dark in both themes, and so are the controls on it. */}
      <div className="batch-bar__tools" role={isShown ? 'toolbar' : undefined} data-theme="dark">
        {isShown && <AllCheckbox {...props} />}
        {/* Screen readers say only what changes in an element that they know. */}
        <span className="batch-bar__count" role="status">
          {isShown && translate('已选择\u00A0{{selectedCount}}\u00A0项', { selectedCount })}
        </span>
        {isShown && <Tools {...props} />}
      </div>
    </div>
  );
}

const AllCheckbox = ({ selectAll = false, hasMore = false, ...props }: BatchActionBarProps) => (
  <Checkbox
    aria-label={translate('全选')}
    checked={selectAll && !hasMore}
    mixed={!selectAll || hasMore}
    disabled={props.selectAllDisabled}
    onChange={() => props.onSelectAllChange(!selectAll)}
  />
);

const Tools = ({ actions, moreActions = [], onCancel }: BatchActionBarProps) => (
  <>
    {actions.map(({ key, label, icon, disabled, title, onClick }) => (
      <Tooltip key={key} text={title}>
        <Button variant="text" icon={icon} disabled={disabled} onClick={onClick}>
          {label}
        </Button>
      </Tooltip>
    ))}
    {moreActions.length > 0 && <MoreActions actions={moreActions} />}
    <Button variant="text" className="batch-bar__cancel" onClick={onCancel}>
      {translate('取消选择')}
    </Button>
  </>
);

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
