import { type KeyboardEvent, useRef } from 'react';
import type { IconId } from './icons/icons';
import { KitIcon } from './icons/KitIcon';
import { Tooltip } from './Tooltip';
import './SegmentedSwitch.css';

interface SegmentedSwitchProps<Key> {
  ariaLabel: string;
  /** An option with an icon shows that, and its label as a tip if there is no other. */
  options: { key: Key; label: string; icon?: IconId; tip?: string }[];
  value: Key;
  disabled?: boolean;
  onChange: (key: Key) => void;
  /** The first click has made the choice. Enter on the chosen option does the same. */
  onDoubleClick?: () => void;
}

/** By how many options a key moves the choice. */
const keySteps: Partial<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

export function SegmentedSwitch<Key extends string>(props: SegmentedSwitchProps<Key>) {
  const { ariaLabel, options, value, disabled = false, onChange, onDoubleClick } = props;
  const group = useRef<HTMLDivElement>(null);

  const moveChoice = (event: KeyboardEvent) => {
    const step = keySteps[event.key];
    if (!step || disabled) return;
    event.preventDefault();
    const position = options.findIndex(option => option.key === value);
    const next = (position + step + options.length) % options.length;
    onChange(options[next]!.key);
    group.current?.querySelectorAll('button')[next]?.focus();
  };

  return (
    <div ref={group} className="lu-segments" role="radiogroup" aria-label={ariaLabel} onKeyDown={moveChoice}>
      {options.map(({ key, label, icon, tip = label }) => (
        <Tooltip key={key} text={icon && tip}>
          {/* biome-ignore lint/a11y/useSemanticElements: a native radio button can't be drawn like this */}
          <button
            type="button"
            className="lu-segments__option"
            role="radio"
            aria-checked={key === value}
            aria-label={icon && label}
            tabIndex={key === value ? 0 : -1}
            disabled={disabled}
            // A key counts no clicks.
            onClick={({ detail }) => {
              if (key !== value) onChange(key);
              else if (detail === 0) onDoubleClick?.();
            }}
            onDoubleClick={onDoubleClick}
          >
            {icon ? <KitIcon id={icon} size={16} /> : label}
          </button>
        </Tooltip>
      ))}
    </div>
  );
}
