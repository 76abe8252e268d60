import { useEffect, useState } from 'react';
import type { SignInProvider } from '../../common/bridgeRecords';
import { translate } from '../foundation/i18n/i18n';
import { useFrameLoad } from '../foundation/page/useFrameLoad';
import { LoadErrorState, Loading } from '../kit';
import { buildYelkSignInUrl, makeSignInState, tolvoQrSignInUrl } from './signInAddresses';

const addresses: Record<SignInProvider, string> = {
  tolvo: tolvoQrSignInUrl(vdBuild),
  yelk: buildYelkSignInUrl(vdBuild, makeSignInState()),
};

interface ProviderFrameProps {
  provider: SignInProvider;
  /** Out of reach for the keyboard, too. */
  inert: boolean;
}

export function ProviderFrame({ provider, inert }: ProviderFrameProps) {
  const { frame, state, attempt, onLoad, retry } = useFrameLoad();
  const isPageLoaded = usePageLoaded();

  return (
    <div className="login-frame" inert={inert}>
      {state === 'loading' && <Loading size="large" delay={300} />}
      {state === 'failed' && (
        <LoadErrorState message={translate('登录页面加载失败，请刷新后重试')} onRetry={retry} />
      )}
      {isPageLoaded && (
        // biome-ignore lint/a11y/useIframeTitle: a title would be a tooltip as well
        <iframe
          key={attempt}
          ref={frame}
          aria-label="OAuth Login"
          src={addresses[provider]}
          hidden={state === 'failed'}
          data-hidden={state === 'loading'}
          onLoad={onLoad}
        />
      )}
    </div>
  );
}

/** The window appears when its page has loaded, and must not wait for a provider. */
function usePageLoaded(): boolean {
  const [isLoaded, setIsLoaded] = useState(false);
  useEffect(() => {
    const look = () => setIsLoaded(document.readyState === 'complete');
    look();
    window.addEventListener('load', look);
    return () => window.removeEventListener('load', look);
  }, []);
  return isLoaded;
}
