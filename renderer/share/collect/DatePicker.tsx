import { type KeyboardEvent, useState } from 'react';
import { localDate } from '../../../common/localTime';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import { IconButton } from '../../kit';
import { monthDayGrid, weekdayLabels } from './deadline';
import './DatePicker.css';

interface DatePickerProps {
  selectedDate: Date | undefined;
  onSelect: (date: Date) => void;
}

/** By how many days a key moves. */
const keySteps: Partial<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -7,
  ArrowDown: 7,
};

function walkDays(event: KeyboardEvent<HTMLElement>): void {
  const step = keySteps[event.key];
  if (!step) return;
  event.preventDefault();
  // The panel around it has steps of its own.
  event.stopPropagation();
  const days = [...event.currentTarget.querySelectorAll('button')];
  days[days.indexOf(event.target as HTMLButtonElement) + step]?.focus();
}

/** A month's calendar. Days that are over can't be chosen. */
export function DatePicker({ selectedDate, onSelect }: DatePickerProps) {
  const now = new Date();
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  const [month, setMonth] = useState(() => firstOfMonth(selectedDate ?? today));
  const turn = (months: number) => setMonth(new Date(month.getFullYear(), month.getMonth() + months));
  const isSelectedShown = selectedDate && firstOfMonth(selectedDate).getTime() === month.getTime();
  /** The one that Tab leads to; the arrows go on from there. */
  const entry = isSelectedShown ? selectedDate : today > month ? today : month;

  return (
    <div className="date-picker">
      <div className="date-picker__month">
        <IconButton icon="chevron-left" size="small" label={translate('上个月')} onClick={() => turn(-1)} />
        <span aria-live="polite">{localDate(month).slice(0, 7)}</span>
        <IconButton icon="chevron-right" size="small" label={translate('下个月')} onClick={() => turn(1)} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the days in it */}
      <div className="date-picker__days" onKeyDown={walkDays}>
        {weekdayLabels.map(label => (
          <span key={label}>{translateRuntimeText(label)}</span>
        ))}
        {monthDayGrid(month.getFullYear(), month.getMonth()).map((day, place) => {
          if (day === undefined) return <span key={place} />;
          const date = new Date(month.getFullYear(), month.getMonth(), day);
          return (
            <button
              key={place}
              type="button"
              aria-pressed={date.getTime() === selectedDate?.getTime()}
              aria-current={date.getTime() === today.getTime() ? 'date' : undefined}
              tabIndex={date.getTime() === entry.getTime() ? 0 : -1}
              disabled={date < today}
              onClick={() => onSelect(date)}
            >
              {day}
            </button>
          );
        })}
      </div>
    </div>
  );
}

const firstOfMonth = (date: Date) => new Date(date.getFullYear(), date.getMonth());
