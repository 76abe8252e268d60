import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { FormDialog } from '../../kit';
import type { SafeCodeTarget } from '../records';
import { ContactFields } from '../recovery/ContactFields';
import { isContact } from '../recovery/contacts';
import { QuestionFields } from '../recovery/QuestionFields';
import { useLastCode } from '../recovery/SendCodeButton';
import { useSafeQuestions } from '../recovery/useSafeQuestions';
import { useSafeBox } from '../service/useSafeBox';
import { useAttempt } from './useAttempt';

interface RecoveryDialogProps {
  /** Shows that the owner has just given the password. */
  safeKey: string;
  onDone: () => void;
  onClose: () => void;
}

/** Another phone number or mail address, which has to get a code first. */
export function SafeBoxContactDialog(props: RecoveryDialogProps & { kind: SafeCodeTarget['kind'] }) {
  const { kind, safeKey, onDone, onClose } = props;
  const { checkCode, setStrategy } = useSafeBox();
  const [proof, setProof] = useState({ contact: '', code: '' });
  const lastCode = useLastCode();
  const { busy, error, setError, attempt } = useAttempt();
  const isPhone = kind === 'phone';
  const verifyId = proof.contact.trim();
  const verifyCode = proof.code.trim();

  const confirm = () => {
    if (isContact(kind, verifyId)) return void attempt(keep, translate('验证码校验失败'));
    setError(isPhone ? translate('请输入正确的手机号') : translate('请输入正确的邮箱地址'));
  };
  const keep = async () => {
    await checkCode.runOrThrow({ kind, verifyId }, verifyCode);
    await setStrategy.runOrThrow(safeKey, { kind, verifyId, verifyCode });
    onDone();
  };
  return (
    <FormDialog
      title={isPhone ? translate('验证手机') : translate('验证邮箱')}
      busy={busy}
      error={error}
      confirmText={busy ? translate('验证中...') : undefined}
      canConfirm={Boolean(verifyCode)}
      onConfirm={confirm}
      onClose={onClose}
    >
      <ContactFields
        {...lastCode}
        kind={kind}
        proof={proof}
        codePlaceholder={isPhone ? translate('请输入短信验证码') : translate('请输入邮箱验证码')}
        readOnly={busy}
        onChange={changed => {
          setProof(changed);
          setError('');
        }}
        onError={setError}
      />
    </FormDialog>
  );
}

export function SafeBoxQuestionsDialog({ safeKey, onDone, onClose }: RecoveryDialogProps) {
  const { setStrategy } = useSafeBox();
  const questions = useSafeQuestions();
  const { busy, error, setError, attempt } = useAttempt();
  const items = questions.answers();

  const keep = async () => {
    if (!items) return translate('请输入两个安全问题的答案');
    await setStrategy.runOrThrow(safeKey, { kind: 'questions', items });
    onDone();
  };
  return (
    <FormDialog
      title={translate('设置安全问题')}
      busy={busy}
      error={error}
      confirmText={busy ? translate('提交中...') : undefined}
      canConfirm={Boolean(items)}
      onConfirm={() => void attempt(keep, translate('提交失败'))}
      onClose={onClose}
    >
      <QuestionFields
        {...questions}
        labels={[translate('安全问题一'), translate('安全问题二')]}
        readOnly={busy}
        choose={changed => {
          questions.choose(changed);
          setError('');
        }}
      />
    </FormDialog>
  );
}
