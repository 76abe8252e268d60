import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { Button, Field, FormDialog, Input, Select } from '../kit';
import { sample } from './sample';

const questions = () => [
  { value: 'school', label: sample('你的小学叫什么名字？', 'What was your primary school called?') },
  { value: 'street', label: sample('你在哪条街上长大？', 'Which street did you grow up in?') },
  { value: 'pet', label: sample('你的第一只宠物叫什么？', 'What was your first pet called?') },
];

export function WizardScreen() {
  const [open, setOpen] = useState(true);
  const [question, setQuestion] = useState('school');
  const [answer, setAnswer] = useState('');
  const close = () => setOpen(false);
  const items = [sample('验证身份', 'Verify'), translate('安全问题'), translate('设置密码')];
  return (
    <>
      <Button onClick={() => setOpen(true)}>{translate('设置安全问题')}</Button>
      {open && (
        <FormDialog
          title={translate('设置安全问题')}
          steps={{ items, current: 1 }}
          cancelText={translate('上一步')}
          confirmText={translate('下一步')}
          canConfirm={Boolean(answer)}
          onConfirm={close}
          onClose={close}
        >
          <Field isGroup label={translate('问题一')}>
            <Select
              label={translate('问题一')}
              options={questions()}
              value={question}
              chooseOnArrow
              onChange={setQuestion}
            />
            <Input
              aria-label={translate('请输入答案')}
              value={answer}
              onChange={setAnswer}
              placeholder={translate('请输入答案')}
              maxLength={40}
            />
          </Field>
        </FormDialog>
      )}
    </>
  );
}
