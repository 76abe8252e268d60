import { translate } from '../../foundation/i18n/i18n';
import type { IndependentPassword } from './IndependentPassword';
import { newPasswordFields, PasswordDialog } from './PasswordDialog';
import { changeProblem, passwordProblem } from './passwordProblem';

interface DialogProps {
  service: IndependentPassword;
  /** Whether one is set now. */
  onDone: (isSet: boolean) => void;
  onClose: () => void;
}

export const IndependentPasswordSetDialog = ({ service, onDone, onClose }: DialogProps) => (
  <PasswordDialog
    title={translate('设置独立密码')}
    fields={[
      { name: 'password', label: translate('输入密码'), placeholder: translate('请输入密码（至少6位）') },
      { name: 'repeated', label: translate('确认密码'), placeholder: translate('请再次输入密码') },
    ]}
    problemOf={passwordProblem}
    busyText={translate('设置中...')}
    failureText={translate('设置失败，请稍后重试')}
    onConfirm={async ({ password }) => {
      await service.set(password);
      onDone(true);
    }}
    onClose={onClose}
  />
);

export const IndependentPasswordModifyDialog = ({ service, onDone, onClose }: DialogProps) => (
  <PasswordDialog
    title={translate('修改独立密码')}
    fields={[
      { name: 'current', label: translate('当前密码'), placeholder: translate('请输入当前密码') },
      ...newPasswordFields(translate('请输入新密码（至少6位）')),
    ]}
    problemOf={typed => (typed.current ? changeProblem(typed, typed.current) : translate('请输入当前密码'))}
    busyText={translate('修改中...')}
    failureText={translate('修改失败，请稍后重试')}
    onConfirm={async ({ current, password }) => {
      await service.change(current, password);
      onDone(true);
    }}
    onClose={onClose}
  />
);

export const IndependentPasswordDeleteDialog = ({ service, onDone, onClose }: DialogProps) => (
  <PasswordDialog
    danger
    title={translate('删除独立密码')}
    hint={translate('删除后将不再需要验证独立密码即可访问文件')}
    fields={[
      {
        name: 'current',
        label: translate('输入当前密码'),
        placeholder: translate('请输入当前密码以确认删除'),
      },
    ]}
    problemOf={({ current }) => (current ? '' : translate('请输入当前密码'))}
    confirmText={translate('确认删除')}
    busyText={translate('删除中...')}
    failureText={translate('删除失败，请稍后重试')}
    onConfirm={async ({ current }) => {
      await service.remove(current);
      onDone(false);
    }}
    onClose={onClose}
  />
);
