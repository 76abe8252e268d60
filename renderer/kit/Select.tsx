import { Select as Base } from '@base-ui/react/select';
import type { KeyboardEvent } from 'react';
import { dropSecondClick } from './dropSecondClick';
import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import './menu/Menu.css';
import './Select.css';

interface SelectProps<Value> {
  options: { value: Value; label: string }[];
  value: Value | null;
  onChange: (value: Value) => void;
  label: string;
  disabled?: boolean;
  autoFocus?: boolean;
  /** An arrow key in the open list chooses at once, instead of moving a mark that Enter chooses. */
  chooseOnArrow?: boolean;
  className?: string;
}

/** Keys are for the list alone, except the one that closes what is topmost. */
const keepKeys = (event: KeyboardEvent) => {
  if (event.key !== 'Escape') event.stopPropagation();
};

const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

export function Select<Value extends string | number>(props: SelectProps<Value>) {
  const { options, value, onChange, label, disabled, autoFocus, chooseOnArrow = false, className } = props;
  const chooseNeighbour = (event: KeyboardEvent) => {
    const step = steps[event.key];
    const neighbour = step && options[options.findIndex(option => option.value === value) + step];
    if (neighbour) onChange(neighbour.value);
  };
  return (
    <Base.Root
      items={options}
      value={value}
      onValueChange={chosen => chosen !== null && onChange(chosen)}
      disabled={disabled}
      highlightItemOnHover={!chooseOnArrow}
      modal={false}
    >
      <Base.Trigger
        className={joinClasses('lu-select', className)}
        aria-label={label}
        autoFocus={autoFocus}
        onKeyDown={event => {
          keepKeys(event);
          // Typing on a closed list would choose without showing what there is.
          if (event.key.length === 1 && event.key !== ' ') event.preventBaseUIHandler();
        }}
      >
        <Base.Value className="lu-select__value" />
        <KitIcon id="chevron-down" size={16} />
      </Base.Trigger>
      <Base.Portal>
        <Base.Positioner
          positionMethod="fixed"
          alignItemWithTrigger={false}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          onKeyDown={keepKeys}
        >
          <Base.Popup
            className="lu-menu lu-select__list"
            onKeyDown={chooseOnArrow ? chooseNeighbour : undefined}
            onClickCapture={dropSecondClick}
          >
            {options.map(option => (
              <Base.Item key={option.value} className="lu-menu__item" value={option.value}>
                <Base.ItemText className="lu-menu__label">{option.label}</Base.ItemText>
                <Base.ItemIndicator className="lu-select__check">
                  <KitIcon id="check" size={16} />
                </Base.ItemIndicator>
              </Base.Item>
            ))}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
