import { useState } from 'react';
import type { SignInProvider } from '../../common/bridgeRecords';
import '../../bridge/page/globals';
import { Loading } from '../kit';
import { buildYelkSignInUrl, makeSignInState, tolvoQrSignInUrl } from './signInAddresses';

const addresses: Record<SignInProvider, string> = {
  tolvo: tolvoQrSignInUrl(vdBuild),
  yelk: buildYelkSignInUrl(vdBuild, makeSignInState()),
};

export function ProviderFrame({ provider }: { provider: SignInProvider }) {
  const [isLoading, setIsLoading] = useState(true);
  return (
    <div className="login-frame">
      {isLoading && <Loading size="large" delay={300} />}
      <iframe title="OAuth Login" src={addresses[provider]} onLoad={() => setIsLoading(false)} />
    </div>
  );
}
