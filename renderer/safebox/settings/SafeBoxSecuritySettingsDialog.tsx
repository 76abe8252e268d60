import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { FormDialog, LoadErrorState, Loading, Tag } from '../../kit';
import type { SafeStrategy, SafeStrategyInfo } from '../records';
import { MethodRow } from '../recovery/MethodRow';
import { useSafeBox } from '../service/useSafeBox';
import { PasswordDialog } from './PasswordDialog';
import { SafeBoxContactDialog, SafeBoxQuestionsDialog } from './RecoveryDialogs';
import { useLoaded } from './useLoaded';

/** How the owner gets back in without the password. Only who knows it may see and change that. */
export function SafeBoxSecuritySettingsDialog({ onClose }: { onClose: () => void }) {
  const { verifyPassword } = useSafeBox();
  const [safeKey, setSafeKey] = useState<string>();
  if (safeKey !== undefined) return <RecoveryMethodsDialog safeKey={safeKey} onClose={onClose} />;
  return (
    <PasswordDialog
      title={translate('验证保险箱密码')}
      hint={translate('进入安全设置前需要验证保险箱密码')}
      fields={[
        { name: 'password', label: translate('保险箱密码'), placeholder: translate('请输入保险箱密码') },
      ]}
      problemOf={({ password }) => (password ? '' : translate('请输入保险箱密码'))}
      busyText={translate('验证中...')}
      failureText={translate('验证失败')}
      onConfirm={async ({ password }) => {
        const answer = await verifyPassword.runOrThrow(password);
        if (!answer?.isCorrect) return translate('保险箱密码错误');
        setSafeKey(answer.safeKey);
      }}
      onClose={onClose}
    />
  );
}

function RecoveryMethodsDialog({ safeKey, onClose }: { safeKey: string; onClose: () => void }) {
  const { loadStrategy } = useSafeBox();
  const { loaded, load } = useLoaded(() => loadStrategy.runOrThrow(), translate('获取安全策略失败'));
  const [changing, setChanging] = useState<SafeStrategy['kind']>();

  const showList = () => setChanging(undefined);
  const change = {
    safeKey,
    onDone: () => {
      showList();
      void load();
    },
    onClose: showList,
  };
  if (changing === 'questions') return <SafeBoxQuestionsDialog {...change} />;
  if (changing) return <SafeBoxContactDialog {...change} kind={changing} />;
  return (
    <FormDialog title={translate('保险箱安全设置')} footer={false} onConfirm={() => {}} onClose={onClose}>
      {loaded.state === 'loading' && <Loading text={translate('加载中...')} />}
      {loaded.state === 'failed' && <LoadErrorState message={loaded.error} onRetry={load} />}
      {loaded.state === 'shown' &&
        methodsOf(loaded.value).map(({ kind, title, description, isSet }, position) => (
          <MethodRow
            key={kind}
            autoFocus={position === 0}
            title={title}
            description={description}
            tag={isSet && <Tag text={translate('已设置')} theme="accent" />}
            onClick={() => setChanging(kind)}
          />
        ))}
    </FormDialog>
  );
}

function methodsOf({ phone, mail, questions }: SafeStrategyInfo) {
  const unset = translate('未设置');
  return [
    {
      kind: 'phone',
      title: translate('验证手机'),
      description: phone ? translate('已绑定：{{strategyPhone}}', { strategyPhone: phone }) : unset,
      isSet: Boolean(phone),
    },
    {
      kind: 'mail',
      title: translate('验证邮箱'),
      description: mail ? translate('已绑定：{{strategyMail}}', { strategyMail: mail }) : unset,
      isSet: Boolean(mail),
    },
    {
      kind: 'questions',
      title: translate('安全问题'),
      description: questions.length ? translate('已设置') : unset,
      isSet: questions.length > 0,
    },
  ] as const;
}
