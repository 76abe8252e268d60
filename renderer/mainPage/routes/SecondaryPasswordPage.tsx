import { type FormEvent, useRef, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router';
import { useAuth } from '../../foundation/account/useAuth';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Button, Input, KitIcon, ModalDialog } from '../../kit';
import { startPath } from './pages';
import { passwordFailureText } from './passwordFailureText';
import { sanitizeReturnTo } from './sanitizeReturnTo';
import './AccountCard.css';

export function SecondaryPasswordPage() {
  const navigate = useNavigate();
  const [query] = useSearchParams();
  const isWeb = usePlatform().runtime.is('web');
  const { verifyPwd } = useUser();
  const { logout } = useAuth();
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const [verifying, setVerifying] = useState(false);
  const [recovering, setRecovering] = useState(false);
  const field = useRef<HTMLInputElement>(null);

  const verify = async (event: FormEvent) => {
    event.preventDefault();
    if (verifying) return;
    setVerifying(true);
    setError('');
    try {
      await verifyPwd.runOrThrow(password);
      setPassword('');
      void navigate(isWeb ? sanitizeReturnTo(query.get('returnTo')) : startPath, { replace: true });
    } catch (failure) {
      setError(passwordFailureText(failure));
      field.current?.select();
    } finally {
      setVerifying(false);
    }
  };

  const switchAccount = async () => {
    try {
      await logout();
      void navigate('/login', { replace: true });
    } catch {
      setError(translate('退出登录未完成，请重试'));
    }
  };

  const closeRecovery = () => setRecovering(false);
  return (
    <main className="account-page">
      <div className="account-card">
        <form className="password-form" onSubmit={verify}>
          <span className="password-form__sign">
            <KitIcon id="lock" size={24} />
          </span>
          <h1 className="password-form__title">{translate('输入独立密码')}</h1>
          <p className="password-form__hint">{translate('该账号已开启独立密码保护，请验证后继续访问')}</p>
          <Input
            className="password-form__field"
            password
            ref={field}
            autoFocus
            value={password}
            placeholder={translate('请输入独立密码')}
            aria-label={translate('请输入独立密码')}
            readOnly={verifying}
            error={error}
            onChange={text => {
              setPassword(text);
              setError('');
            }}
            // The button is disabled then, and the form isn't sent.
            onEnter={() => {
              if (!password.trim()) setError(translate('请输入独立密码'));
            }}
          />
          <Button theme="primary" type="submit" block loading={verifying} disabled={!password.trim()}>
            {verifying ? translate('验证中...') : translate('验证密码')}
          </Button>
        </form>
        <div className="password-form__links">
          <Button variant="text" onClick={switchAccount}>
            {translate('切换账号')}
          </Button>
          |
          <Button variant="text" onClick={() => setRecovering(true)}>
            {translate('忘记密码')}
          </Button>
        </div>
      </div>
      <ModalDialog
        open={recovering}
        title={translate('找回密码')}
        onClose={closeRecovery}
        footer={
          <Button theme="primary" onClick={closeRecovery}>
            {translate('我知道了')}
          </Button>
        }
      >
        {translate(
          '请在Valdren Harbel手机APP「我的 > 设置 > 安全与隐私 > 独立密码 > 修改独立密码 > 忘记密码」页面验证账号找回',
        )}
      </ModalDialog>
    </main>
  );
}
