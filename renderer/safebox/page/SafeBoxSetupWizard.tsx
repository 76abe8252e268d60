import { type ReactNode, useId } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, ModalDialog, Steps } from '../../kit';
import type { SafeStrategy } from '../records';
import { ContactFields } from '../recovery/ContactFields';
import { MethodRow } from '../recovery/MethodRow';
import { QuestionFields } from '../recovery/QuestionFields';
import { SafeForm } from '../recovery/SafeForm';
import { type BoxSetup, useBoxSetup } from './useBoxSetup';
import './SafeBoxSetupWizard.css';

interface SafeBoxSetupWizardProps {
  onCompleted: () => void;
  onCancel: () => void;
}

/** Draw it only while it is open. */
export function SafeBoxSetupWizard({ onCompleted, onCancel }: SafeBoxSetupWizardProps) {
  const setup = useBoxSetup(onCompleted);
  const { step, isSubmitting } = setup;
  const formId = useId();
  const { title, body, footer } =
    step === 'password'
      ? passwordStep(setup, formId, onCancel)
      : step === 'method'
        ? methodStep(setup)
        : proofStep(setup, formId, step);
  return (
    <ModalDialog
      open
      title={title}
      width={480}
      showClose={!isSubmitting}
      closeOnEsc={!isSubmitting}
      closeOnBackdrop={!isSubmitting}
      onClose={onCancel}
      footer={footer}
    >
      <div className="safe-setup">
        <Steps items={[translate('设置密码'), translate('设置密保')]} current={step === 'password' ? 0 : 1} />
        {body}
      </div>
    </ModalDialog>
  );
}

interface WizardStep {
  title: string;
  body: ReactNode;
  footer: ReactNode;
}

function passwordStep(setup: BoxSetup, formId: string, onCancel: () => void): WizardStep {
  const { passwords, setPasswords, choosePassword, error } = setup;
  const { password, repeated } = passwords;
  return {
    title: translate('设置保险箱密码'),
    body: (
      <SafeForm key="password" id={formId} error={error} onSubmit={choosePassword}>
        <Input
          autoFocus
          password
          autoComplete="new-password"
          placeholder={translate('请输入密码（至少 6 位）')}
          aria-label={translate('请输入密码（至少 6 位）')}
          value={password}
          onChange={password => setPasswords({ password, repeated })}
        />
        <Input
          password
          autoComplete="new-password"
          placeholder={translate('请再次输入密码')}
          aria-label={translate('请再次输入密码')}
          value={repeated}
          onChange={repeated => setPasswords({ password, repeated })}
        />
      </SafeForm>
    ),
    footer: (
      <>
        <Button variant="outline" onClick={onCancel}>
          {translate('取消')}
        </Button>
        <Button theme="primary" type="submit" form={formId} disabled={!password || !repeated}>
          {translate('下一步')}
        </Button>
      </>
    ),
  };
}

const methods = (): { kind: SafeStrategy['kind']; title: string; description: string }[] => [
  { kind: 'phone', title: translate('手机验证'), description: translate('通过短信验证码验证身份') },
  { kind: 'mail', title: translate('邮箱验证'), description: translate('通过邮箱验证码验证身份') },
  { kind: 'questions', title: translate('密保问题'), description: translate('回答预设的密保问题验证身份') },
];

function methodStep({ go, chooseMethod, skip, isSubmitting, error }: BoxSetup): WizardStep {
  return {
    title: translate('设置密保方式'),
    body: (
      <div key="method" className="safe-form">
        <p className="safe-form__hint">{translate('密保方式用于找回保险箱密码，建议设置')}</p>
        <ul className="safe-setup__methods" aria-label={translate('密保方式')}>
          {methods().map(({ kind, ...texts }, index) => (
            <li key={kind}>
              <MethodRow
                {...texts}
                autoFocus={index === 0}
                disabled={isSubmitting}
                onClick={() => chooseMethod(kind)}
              />
            </li>
          ))}
        </ul>
        <div className="safe-form__error" role="alert">
          {error}
        </div>
      </div>
    ),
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
  };
}

function proofStep(setup: BoxSetup, formId: string, method: SafeStrategy['kind']): WizardStep {
  const { questions, proof, setProof, go, finish, isSubmitting, error, setError } = setup;
  return {
    title: methods().find(({ kind }) => kind === method)!.title,
    body: (
      <SafeForm key={method} id={formId} error={error} onSubmit={finish}>
        {method === 'questions' ? (
          <QuestionFields {...questions} readOnly={isSubmitting} />
        ) : (
          <ContactFields
            kind={method}
            proof={proof}
            readOnly={isSubmitting}
            onChange={setProof}
            onError={setError}
          />
        )}
      </SafeForm>
    ),
    footer: (
      <>
        <Button variant="outline" disabled={isSubmitting} onClick={() => go('method')}>
          {translate('返回')}
        </Button>
        <Button
          theme="primary"
          type="submit"
          form={formId}
          loading={isSubmitting}
          disabled={method === 'questions' && questions.loaded.state !== 'shown'}
        >
          {isSubmitting ? translate('提交中...') : translate('完成')}
        </Button>
      </>
    ),
  };
}
