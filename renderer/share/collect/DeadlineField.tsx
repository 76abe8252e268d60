import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, Popover } from '../../kit';
import { DatePicker } from './DatePicker';
import { formatDeadlineText } from './deadline';
import { TimePicker } from './TimePicker';
import './DeadlineField.css';

interface DeadlineFieldProps {
  /** In seconds. Answers whether it is set now. */
  onSet: (time: number) => Promise<boolean>;
}

/** Sets until when files are accepted. Without the check mark the last deadline stays as it is. */
export function DeadlineField({ onSet }: DeadlineFieldProps) {
  const [isOn, setOn] = useState(false);
  const [isOpen, setOpen] = useState(false);
  const [date, setDate] = useState<Date>();
  const [{ hour, minute }, setClock] = useState({ hour: 23, minute: 59 });
  const [isSaving, setSaving] = useState(false);
  const [text, setText] = useState('');
  const field = useRef<HTMLButtonElement>(null);
  const moment = date && new Date(date.getFullYear(), date.getMonth(), date.getDate(), hour, minute);

  const confirm = async () => {
    if (!date || !moment) return;
    setSaving(true);
    const isSet = await onSet(Math.floor(moment.getTime() / 1000));
    setSaving(false);
    if (!isSet) return;
    setText(formatDeadlineText(date, hour, minute));
    setOpen(false);
  };

  return (
    <div className="deadline">
      <Checkbox
        label={translate('设置截止时间')}
        checked={isOn}
        onChange={on => {
          setOn(on);
          setOpen(false);
          setText('');
          setDate(undefined);
        }}
      />
      {isOn && (
        <Button
          ref={field}
          variant="outline"
          icon="history"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {text || translate('选择日期时间')}
        </Button>
      )}
      <Popover
        open={isOn && isOpen}
        anchor={field}
        label={translate('设置截止时间')}
        modal
        onClose={() => setOpen(false)}
      >
        <div className="deadline__panel">
          <DatePicker selectedDate={date} onSelect={setDate} />
          <TimePicker hour={hour} minute={minute} onChange={(hour, minute) => setClock({ hour, minute })} />
          <Button
            theme="primary"
            disabled={!moment || moment.getTime() <= Date.now()}
            loading={isSaving}
            onClick={() => void confirm()}
          >
            {isSaving ? translate('设置中...') : translate('确定')}
          </Button>
        </div>
      </Popover>
    </div>
  );
}
