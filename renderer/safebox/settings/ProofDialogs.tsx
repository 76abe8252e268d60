import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Field, FormDialog, type FormDialogProps, Input } from '../../kit';
import type { SafeCodeTarget, SafeQuestion, SafeQuestionRef, SafeStrategy } from '../records';
import { type LastCode, SendCodeButton } from '../recovery/SendCodeButton';
import { useSafeBox } from '../service/useSafeBox';
import { maskMail, maskPhone } from './masks';
import { useAttempt } from './useAttempt';

export type ProofFrame = Required<Pick<FormDialogProps, 'title' | 'steps' | 'onClose'>>;

interface ProofDialogProps extends ProofFrame {
  /** To the other ways, where there are some. */
  onBack?: () => void;
  onProof: (proof: SafeStrategy) => void;
}

const buttons = (busy: boolean, onBack?: () => void) => ({
  busy,
  confirmText: busy ? translate('验证中...') : translate('下一步'),
  ...(onBack && { cancelText: translate('上一步'), onCancel: onBack }),
});

/** By a code that goes to where the owner has set it before. */
export function CodeProofDialog(props: ProofDialogProps & LastCode & { target: SafeCodeTarget }) {
  const { target, lastCode, onSent, onBack, onProof, ...frame } = props;
  const { checkCode } = useSafeBox();
  const [code, setCode] = useState('');
  const { busy, error, setError, attempt } = useAttempt();

  const confirm = () => {
    const verifyCode = code.trim();
    if (!verifyCode) return setError(translate('请输入验证码'));
    return void attempt(async () => {
      const signature = await checkCode.runOrThrow(target, verifyCode);
      onProof({ ...target, verifyCode: signature ?? '' });
    }, translate('验证码校验失败'));
  };
  return (
    <FormDialog {...frame} {...buttons(busy, onBack)} error={error} onConfirm={confirm}>
      <p className="lu-form__hint">{whereTo(target, lastCode?.to === target.verifyId)}</p>
      <Field label={translate('验证码')}>
        <div className="lu-form__line">
          <Input
            autoFocus
            aria-label={translate('验证码')}
            inputMode="numeric"
            placeholder={translate('请输入验证码')}
            value={code}
            readOnly={busy}
            onChange={text => {
              setCode(text);
              setError('');
            }}
          />
          <SendCodeButton isReset target={target} lastCode={lastCode} onSent={onSent} onError={setError} />
        </div>
      </Field>
    </FormDialog>
  );
}

function whereTo({ kind, verifyId }: SafeCodeTarget, isSent: boolean): string {
  if (kind === 'phone') {
    const phone = maskPhone(verifyId);
    return isSent
      ? translate('验证码已发送至{{phone}}', { phone })
      : translate('验证码将发送至{{phone}}', { phone });
  }
  const mail = maskMail(verifyId);
  return isSent
    ? translate('验证码已发送至{{mail}}', { mail })
    : translate('验证码将发送至{{mail}}', { mail });
}

/** Each step may count its questions anew. */
const idOf = ({ stepId, quesId }: SafeQuestionRef) => `${stepId}/${quesId}`;

/** By the answers to the questions that the owner has chosen before. */
export function QuestionsProofDialog(props: ProofDialogProps & { questions: SafeQuestion[] }) {
  const { questions, onBack, onProof, ...frame } = props;
  const { verifyAnswers } = useSafeBox();
  const [items, setItems] = useState(() =>
    questions.map(question => ({ ...question, id: idOf(question), answer: '' })),
  );
  const [wrong, setWrong] = useState<string[]>([]);
  const { busy, error, setError, attempt } = useAttempt();

  const check = async () => {
    const answers = items.map(({ stepId, quesId, answer }) => ({ stepId, quesId, answer }));
    const result = await verifyAnswers.runOrThrow(answers);
    if (result?.isCorrect) return onProof({ kind: 'questions', items: answers });
    setWrong(result?.items.filter(({ isCorrect }) => !isCorrect).map(idOf) ?? []);
    const n = result?.failRetryCount;
    return n === undefined
      ? translate('密保问题回答不正确')
      : translate('密保问题回答不正确，还能重试{{n}}次', { n });
  };
  const confirm = () => {
    setWrong([]);
    if (items.every(({ answer }) => answer.trim())) void attempt(check, translate('密保问题校验失败'));
    else setError(translate('请回答全部安全问题'));
  };
  return (
    <FormDialog {...frame} {...buttons(busy, onBack)} error={error} onConfirm={confirm}>
      {items.map(({ id, question, answer }, position) => (
        <Field key={id} label={question}>
          <Input
            autoFocus={position === 0}
            aria-label={question}
            placeholder={translate('请输入答案')}
            value={answer}
            readOnly={busy}
            error={wrong.includes(id) ? translate('密保问题回答不正确') : undefined}
            onChange={text => {
              setItems(items.map(item => (item.id === id ? { ...item, answer: text } : item)));
              setWrong(wrong.filter(each => each !== id));
              setError('');
            }}
          />
        </Field>
      ))}
    </FormDialog>
  );
}
