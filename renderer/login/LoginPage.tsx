import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { useLanguage } from '../foundation/i18n/useLanguage';
import { IconButton, SignInPicture } from '../kit';
import { useWindowState } from '../windowControls/useWindowState';
import { WindowControls } from '../windowControls/WindowControls';
import { ProxySettingsDialog } from './ProxySettingsDialog';
import { SignInCard } from './SignInCard';
import { useProviderSignIn } from './useProviderSignIn';
import './login.css';

export function LoginPage({ isWindows }: { isWindows: boolean }) {
  const language = useLanguage();
  const { provider, setProvider, isSignedIn } = useProviderSignIn();
  const { isMaximized } = useWindowState();
  const [isProxyOpen, setIsProxyOpen] = useState(false);

  return (
    <main className="login" key={language}>
      <SignInPicture className="login-picture" />
      <header className="login-welcome">
        <h1>{translate('欢迎使用Valdren Harbel')}</h1>
        <p>{translate('智能云盘')}</p>
      </header>
      {!isSignedIn && <SignInCard provider={provider} onProviderChange={setProvider} />}
      <footer className="login-notice">
        {translate('版权所有 © {{fullYear}} Valdren，保留所有权利', { fullYear: new Date().getFullYear() })}
      </footer>
      <div className="login-controls" data-windows={isWindows || undefined}>
        <IconButton icon="globe" label={translate('代理设置')} onClick={() => setIsProxyOpen(true)} />
        {isWindows && <WindowControls isMaximized={isMaximized} />}
      </div>
      {isProxyOpen && <ProxySettingsDialog onClose={() => setIsProxyOpen(false)} />}
    </main>
  );
}
