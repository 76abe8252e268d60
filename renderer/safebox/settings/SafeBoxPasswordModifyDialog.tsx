import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useSafeBox } from '../service/useSafeBox';
import { newPasswordFields, PasswordDialog } from './PasswordDialog';
import { changeProblem } from './passwordProblem';

/** Asks for the current password first, and only then for the new one. */
export function SafeBoxPasswordModifyDialog({ onClose }: { onClose: () => void }) {
  const { verifyPassword, modifyPassword } = useSafeBox();
  const [current, setCurrent] = useState<string>();
  const frame = {
    title: translate('修改保险箱密码'),
    busyText: translate('处理中...'),
    onClose,
  };
  const steps = [translate('验证密码'), translate('设置新密码')];

  if (current === undefined) {
    return (
      <PasswordDialog
        {...frame}
        steps={{ items: steps, current: 0 }}
        fields={[
          {
            name: 'current',
            label: translate('当前保险箱密码'),
            placeholder: translate('请输入当前保险箱密码'),
          },
        ]}
        problemOf={typed => (typed.current ? '' : translate('请输入当前保险箱密码'))}
        confirmText={translate('下一步')}
        failureText={translate('验证失败')}
        onConfirm={async typed => {
          const answer = await verifyPassword.runOrThrow(typed.current);
          if (!answer?.isCorrect) return translate('保险箱密码错误');
          setCurrent(typed.current);
        }}
      />
    );
  }
  return (
    <PasswordDialog
      {...frame}
      steps={{ items: steps, current: 1 }}
      fields={newPasswordFields(translate('请输入新保险箱密码（至少6位）'))}
      problemOf={typed => changeProblem(typed, current)}
      failureText={translate('修改失败')}
      onConfirm={async ({ password }) => {
        await modifyPassword.runOrThrow(current, password);
        onClose();
      }}
    />
  );
}
