import { translate } from '../../foundation/i18n/i18n';
import { Button, FormDialog, type FormDialogProps, Input } from '../../kit';
import type { SafeStrategy } from '../records';
import { ContactFields } from '../recovery/ContactFields';
import { MethodRow } from '../recovery/MethodRow';
import { QuestionFields } from '../recovery/QuestionFields';
import { type BoxSetup, useBoxSetup } from './useBoxSetup';

interface SafeBoxSetupWizardProps {
  onCompleted: () => void;
  onCancel: () => void;
}

/** Draw it only while it is open. */
export function SafeBoxSetupWizard({ onCompleted, onCancel }: SafeBoxSetupWizardProps) {
  const setup = useBoxSetup(onCompleted);
  const { step, isSubmitting, error } = setup;
  const items = [translate('设置密码'), translate('设置密保')];
  return (
    <FormDialog
      steps={{ items, current: step === 'password' ? 0 : 1 }}
      busy={isSubmitting}
      error={error}
      onClose={onCancel}
      {...(step === 'password'
        ? passwordStep(setup)
        : step === 'method'
          ? methodStep(setup)
          : proofStep(setup, step))}
    />
  );
}

type WizardStep = Pick<FormDialogProps, 'title' | 'onConfirm'> & Partial<FormDialogProps>;

function passwordStep({ passwords, setPasswords, choosePassword }: BoxSetup): WizardStep {
  const { password, repeated } = passwords;
  const field = { password: true, autoComplete: 'new-password' };
  return {
    title: translate('设置保险箱密码'),
    confirmText: translate('下一步'),
    canConfirm: Boolean(password && repeated),
    onConfirm: choosePassword,
    children: (
      <>
        <Input
          {...field}
          autoFocus
          placeholder={translate('请输入密码（至少 6 位）')}
          aria-label={translate('请输入密码（至少 6 位）')}
          value={password}
          onChange={password => setPasswords({ password, repeated })}
        />
        <Input
          {...field}
          placeholder={translate('请再次输入密码')}
          aria-label={translate('请再次输入密码')}
          value={repeated}
          onChange={repeated => setPasswords({ password, repeated })}
        />
      </>
    ),
  };
}

const methods = (): { kind: SafeStrategy['kind']; title: string; description: string }[] => [
  { kind: 'phone', title: translate('手机验证'), description: translate('通过短信验证码验证身份') },
  { kind: 'mail', title: translate('邮箱验证'), description: translate('通过邮箱验证码验证身份') },
  { kind: 'questions', title: translate('密保问题'), description: translate('回答预设的密保问题验证身份') },
];

function methodStep({ go, chooseMethod, skip, isSubmitting }: BoxSetup): WizardStep {
  return {
    title: translate('设置密保方式'),
    onConfirm() {},
    footer: (
      <>
        <Button variant="text" loading={isSubmitting} onClick={skip}>
          {isSubmitting ? translate('提交中...') : translate('跳过，暂不设置')}
        </Button>
        <Button variant="outline" disabled={isSubmitting} onClick={() => go('password')}>
          {translate('上一步')}
        </Button>
      </>
    ),
    children: (
      <>
        <p className="lu-form__hint">{translate('密保方式用于找回保险箱密码，建议设置')}</p>
        {methods().map(({ kind, ...texts }, index) => (
          <MethodRow
            key={kind}
            {...texts}
            autoFocus={index === 0}
            disabled={isSubmitting}
            onClick={() => chooseMethod(kind)}
          />
        ))}
      </>
    ),
  };
}

function proofStep(setup: BoxSetup, method: SafeStrategy['kind']): WizardStep {
  const { questions, proof, setProof, go, finish, isSubmitting, setError } = setup;
  return {
    title: methods().find(({ kind }) => kind === method)!.title,
    cancelText: translate('返回'),
    onCancel: () => go('method'),
    confirmText: isSubmitting ? translate('提交中...') : translate('完成'),
    canConfirm: method !== 'questions' || questions.loaded.state === 'shown',
    onConfirm: finish,
    children:
      method === 'questions' ? (
        <QuestionFields
          {...questions}
          labels={[translate('问题一'), translate('问题二')]}
          readOnly={isSubmitting}
        />
      ) : (
        <ContactFields
          {...setup.lastCode}
          key={method}
          kind={method}
          proof={proof}
          codePlaceholder={translate('请输入验证码')}
          readOnly={isSubmitting}
          onChange={setProof}
          onError={setError}
        />
      ),
  };
}
