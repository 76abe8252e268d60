import { translate } from '../../foundation/i18n/i18n';
import { NumberField } from '../../kit';

interface TimePickerProps {
  hour: number;
  minute: number;
  onChange: (hour: number, minute: number) => void;
}

export const TimePicker = ({ hour, minute, onChange }: TimePickerProps) => (
  <div className="deadline__time">
    <span>{translate('时间(钟点)')}</span>
    <NumberField
      label={translate('小时')}
      value={hour}
      max={23}
      digits={2}
      onChange={value => onChange(value, minute)}
    />
    :
    <NumberField
      label={translate('分钟')}
      value={minute}
      max={59}
      digits={2}
      onChange={value => onChange(hour, value)}
    />
  </div>
);
