import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, FormDialog, LoadErrorState, Loading } from '../../kit';
import { showToast } from '../../kit/message/feedbackToast';
import type { SafeCodeTarget, SafeQuestion, SafeStrategy, SafeStrategyInfo } from '../records';
import { MethodRow } from '../recovery/MethodRow';
import { useLastCode } from '../recovery/SendCodeButton';
import { useSafeBox } from '../service/useSafeBox';
import { maskMail, maskPhone } from './masks';
import { newPasswordFields, PasswordDialog } from './PasswordDialog';
import { CodeProofDialog, type ProofFrame, QuestionsProofDialog } from './ProofDialogs';
import { changeProblem } from './passwordProblem';
import { useLoaded } from './useLoaded';

/** For an owner who has forgotten the password: first a proof, then a new one. */
export function SafeBoxResetWizard({ onClose }: { onClose: () => void }) {
  const { resetPassword } = useSafeBox();
  const [proof, setProof] = useState<SafeStrategy>();
  const steps = [translate('安全验证'), translate('重新设置密码')];
  const frame = { title: translate('忘记保险箱密码'), onClose };
  if (!proof) return <ProofStep {...frame} steps={{ items: steps, current: 0 }} onProof={setProof} />;
  return (
    <PasswordDialog
      {...frame}
      steps={{ items: steps, current: 1 }}
      fields={newPasswordFields(translate('请输入新保险箱密码（至少6位）'))}
      problemOf={typed => changeProblem(typed)}
      confirmText={translate('完成')}
      busyText={translate('处理中...')}
      failureText={translate('重置失败，请稍后重试')}
      onConfirm={async ({ password }) => {
        await resetPassword.runOrThrow(password, proof);
        showToast(translate('重置成功'));
        onClose();
      }}
    />
  );
}

type Way = { kind: string; title: string; description: string } & (
  | { target: SafeCodeTarget }
  | { target?: undefined; questions: SafeQuestion[] }
);

function ProofStep({ onProof, ...frame }: ProofFrame & { onProof: (proof: SafeStrategy) => void }) {
  const { loadStrategy, loadQuestions } = useSafeBox();
  const { loaded, load } = useLoaded(async () => {
    const [methods, questions] = await Promise.all([
      loadStrategy.runOrThrow(),
      loadQuestions.runOrThrow('chosen'),
    ]);
    return waysOf(methods, questions?.questions);
  }, translate('获取安全验证方式失败'));
  const [chosen, setChosen] = useState<Way>();
  const lastCode = useLastCode();

  const ways = loaded.state === 'shown' ? loaded.value : [];
  if (chosen) {
    const proof = { ...frame, onProof, onBack: ways.length > 1 ? () => setChosen(undefined) : undefined };
    return chosen.target ? (
      <CodeProofDialog {...proof} {...lastCode} target={chosen.target} />
    ) : (
      <QuestionsProofDialog {...proof} questions={chosen.questions} />
    );
  }
  const isDeadEnd = loaded.state === 'failed' || (loaded.state === 'shown' && !ways.length);
  return (
    <FormDialog
      {...frame}
      footer={
        <Button variant="outline" onClick={frame.onClose}>
          {isDeadEnd ? translate('我知道了') : translate('取消')}
        </Button>
      }
      onConfirm={() => {}}
    >
      {loaded.state === 'loading' && <Loading text={translate('加载中...')} />}
      {loaded.state === 'failed' && <LoadErrorState message={loaded.error} onRetry={load} />}
      {loaded.state === 'shown' && !ways.length && (
        <p className="lu-form__hint">
          {translate('未设置密码找回方式，请在Valdren Harbel手机APP「我的>保险箱>忘记密码」页面验证账号找回')}
        </p>
      )}
      {ways.map((way, position) => (
        <MethodRow
          key={way.kind}
          autoFocus={position === 0}
          title={way.title}
          description={way.description}
          onClick={() => setChosen(way)}
        />
      ))}
    </FormDialog>
  );
}

/** What the owner has set before. */
function waysOf(
  { phone, mail }: SafeStrategyInfo = { questions: [] },
  questions: SafeQuestion[] = [],
): Way[] {
  const ways: Way[] = [];
  if (phone)
    ways.push({
      kind: 'phone',
      title: translate('验证手机'),
      description: maskPhone(phone),
      target: { kind: 'phone', verifyId: phone },
    });
  if (mail)
    ways.push({
      kind: 'mail',
      title: translate('验证邮箱'),
      description: maskMail(mail),
      target: { kind: 'mail', verifyId: mail },
    });
  if (questions.length)
    ways.push({
      kind: 'questions',
      title: translate('安全问题'),
      description: translate('已设置'),
      questions,
    });
  return ways;
}
