import { type FormEvent, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { useAuth } from '../../foundation/account/useAuth';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, ModalDialog } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { useSafeBox } from '../service/useSafeBox';
import './SafeBoxUnlockForm.css';

/** The form may come late, or because the box has closed by itself. */
function isSomebodyWriting(): boolean {
  const { activeElement: field } = document;
  return field instanceof HTMLInputElement && field.type === 'text' && field.value !== '';
}

/** Asks for the password of the safe box. With the right one the page goes on by itself. */
export function SafeBoxUnlockForm() {
  const navigate = useNavigate();
  const { logout } = useAuth();
  const { unlock } = useSafeBox();
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const [isVerifying, setVerifying] = useState(false);
  const [isRecovering, setRecovering] = useState(false);
  const field = useRef<HTMLInputElement>(null);

  const verify = async (event: FormEvent) => {
    event.preventDefault();
    if (isVerifying || !password.trim()) return;
    setVerifying(true);
    setError('');
    try {
      await unlock.runOrThrow(password);
    } catch (failure) {
      setError(messageOf(failure) || translate('密码错误，请重新输入'));
      setVerifying(false);
      field.current?.select();
    }
  };
  const switchAccount = () =>
    attempt(async () => {
      await logout();
      void navigate('/login', { replace: true });
    }, translate('退出登录未完成，请重试'));

  const closeRecovery = () => setRecovering(false);
  return (
    <>
      <form className="safe-unlock" onSubmit={verify}>
        <Input
          ref={field}
          autoFocus={!isSomebodyWriting()}
          password
          autoComplete="off"
          placeholder={translate('请输入保险箱密码')}
          aria-label={translate('请输入保险箱密码')}
          value={password}
          readOnly={isVerifying}
          error={error}
          onChange={text => {
            setPassword(text);
            setError('');
          }}
        />
        <Button theme="primary" type="submit" block loading={isVerifying} disabled={!password.trim()}>
          {isVerifying ? translate('验证中...') : translate('确认')}
        </Button>
        <div className="safe-unlock__links">
          <Button variant="text" disabled={isVerifying} onClick={() => void switchAccount()}>
            {translate('切换登录')}
          </Button>
          |
          <Button variant="text" disabled={isVerifying} onClick={() => setRecovering(true)}>
            {translate('忘记密码')}
          </Button>
        </div>
      </form>
      <ModalDialog
        open={isRecovering}
        title={translate('找回保险箱密码')}
        onClose={closeRecovery}
        footer={
          <Button theme="primary" onClick={closeRecovery}>
            {translate('我知道了')}
          </Button>
        }
      >
        {translate('请在Valdren Harbel手机 App「我 > 保险箱 > 忘记密码」通过安全验证找回保险箱密码')}
      </ModalDialog>
    </>
  );
}
