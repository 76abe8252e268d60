import { useEffect, useState } from 'react';
import type { SignInProvider } from '../../common/bridgeRecords';
import { translate } from '../foundation/i18n/i18n';
import { LoadErrorState, Loading } from '../kit';
import { buildYelkSignInUrl, makeSignInState, tolvoQrSignInUrl } from './signInAddresses';

const addresses: Record<SignInProvider, string> = {
  tolvo: tolvoQrSignInUrl(vdBuild),
  yelk: buildYelkSignInUrl(vdBuild, makeSignInState()),
};

export function ProviderFrame({ provider }: { provider: SignInProvider }) {
  const address = addresses[provider];
  const [state, setState] = useState<'loading' | 'shown' | 'failed'>('loading');
  const isPageLoaded = usePageLoaded();

  // A frame tells its page of every load, and never whether it went well.
  const takeLoad = async () => setState((await isReachable(address)) ? 'shown' : 'failed');

  if (state === 'failed')
    return (
      <div className="login-frame">
        <LoadErrorState
          message={translate('登录页面加载失败，请刷新后重试')}
          onRetry={() => setState('loading')}
        />
      </div>
    );
  return (
    <div className="login-frame">
      {state === 'loading' && <Loading size="large" delay={300} />}
      {isPageLoaded && (
        <iframe title="OAuth Login" src={address} data-hidden={state === 'loading'} onLoad={takeLoad} />
      )}
    </div>
  );
}

/** Whoever takes long to say so counts as reachable: the frame shows more than a guess. */
const isReachable = (address: string): Promise<boolean> =>
  fetch(address.replace(/\?.*/, ''), {
    method: 'HEAD',
    mode: 'no-cors',
    signal: AbortSignal.timeout(2000),
  }).then(
    () => true,
    error => error.name === 'TimeoutError',
  );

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
