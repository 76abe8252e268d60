import { useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { SafeStrategy } from '../records';
import type { ContactProof } from '../recovery/ContactFields';
import { isContact } from '../recovery/contacts';
import { useLastCode } from '../recovery/SendCodeButton';
import { useSafeQuestions } from '../recovery/useSafeQuestions';
import { useSafeBox } from '../service/useSafeBox';

type Method = SafeStrategy['kind'];
type Step = 'password' | 'method' | Method;

export type BoxSetup = ReturnType<typeof useBoxSetup>;

const shortestPassword = 6;
const noProof: ContactProof = { contact: '', code: '' };

/** The way from no safe box to an open one: a password, and how to recover it. */
export function useBoxSetup(onCompleted: () => void) {
  const { setUp, checkCode } = useSafeBox();
  const questions = useSafeQuestions();
  const [step, setStep] = useState<Step>('password');
  const [passwords, setPasswords] = useState({ password: '', repeated: '' });
  const [proof, setProof] = useState(noProof);
  const lastCode = useLastCode();
  const [error, setError] = useState('');
  const [isSubmitting, setSubmitting] = useState(false);

  const go = (next: Step) => {
    setError('');
    setStep(next);
  };
  /** Typing takes back what was wrong. */
  const typed =
    <Value>(set: (value: Value) => void) =>
    (value: Value) => {
      setError('');
      set(value);
    };

  const submit = async (strategy?: SafeStrategy) => {
    if (isSubmitting) return;
    setSubmitting(true);
    setError('');
    try {
      if (strategy && strategy.kind !== 'questions')
        await checkCode.runOrThrow(strategy, strategy.verifyCode);
      await setUp.runOrThrow(passwords.password, strategy);
      onCompleted();
    } catch (failure) {
      setError(messageOf(failure) || translate('设置失败'));
      setSubmitting(false);
    }
  };

  const submitContact = (kind: 'phone' | 'mail') => {
    const verifyId = proof.contact.trim();
    const verifyCode = proof.code.trim();
    if (!isContact(kind, verifyId)) {
      setError(kind === 'phone' ? translate('请输入正确的手机号') : translate('请输入正确的邮箱地址'));
    } else if (!verifyCode) setError(translate('请输入验证码'));
    else void submit({ kind, verifyId, verifyCode });
  };

  return {
    step,
    go,
    passwords,
    setPasswords: typed(setPasswords),
    proof,
    setProof: typed(setProof),
    lastCode,
    questions: { ...questions, choose: typed(questions.choose) },
    error,
    setError,
    isSubmitting,
    choosePassword(): void {
      const { password, repeated } = passwords;
      if (password.length < shortestPassword) setError(translate('密码至少 6 位'));
      else if (password !== repeated) setError(translate('两次输入的密码不一致'));
      else go('method');
    },
    chooseMethod(method: Method): void {
      setProof(noProof);
      go(method);
    },
    skip: () => void submit(),
    finish(): void {
      const items = questions.answers();
      if (step === 'phone' || step === 'mail') submitContact(step);
      else if (items) void submit({ kind: 'questions', items });
      else setError(translate('请输入两个安全问题的答案'));
    },
  };
}
