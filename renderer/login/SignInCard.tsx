import { useState } from 'react';
import type { SignInProvider } from '../../common/bridgeRecords';
import { translate } from '../foundation/i18n/i18n';
import { Checkbox, TabStrip, TolvoMark, YelkMark } from '../kit';
import { LegalLink } from './LegalLink';
import { ProviderFrame } from './ProviderFrame';

interface SignInCardProps {
  provider: SignInProvider;
  onProviderChange(provider: SignInProvider): void;
}

export function SignInCard({ provider, onProviderChange }: SignInCardProps) {
  const [hasAgreed, setHasAgreed] = useState(true);
  return (
    <section className="login-card">
      <div className="login-providers">
        <TabStrip
          label={translate('登录方式')}
          activeKey={provider}
          onChange={onProviderChange}
          items={[
            {
              key: 'tolvo',
              label: translate('Tolvo登录'),
              tip: translate('Tolvo扫码登录'),
              icon: <TolvoMark plain={provider !== 'tolvo'} />,
            },
            {
              key: 'yelk',
              label: translate('Yelk登录'),
              tip: translate('Yelk 扫码登录'),
              icon: <YelkMark plain={provider !== 'yelk'} />,
            },
          ]}
        />
      </div>
      <div className="login-frame-area">
        {provider === 'tolvo' && <p>{translate('请使用TolvoApp扫码登录')}</p>}
        <ProviderFrame key={provider} provider={provider} inert={!hasAgreed} />
        {!hasAgreed && (
          <div className="login-mask" role="status">
            {translate('需要同意Harbel服务协议和隐私政策才能登录')}
          </div>
        )}
      </div>
      <div className="login-agreement">
        <Checkbox
          checked={hasAgreed}
          onChange={setHasAgreed}
          label={
            <>
              {translate('我已阅读并同意')}
              <LegalLink path="/xy.html">{translate('服务协议')}</LegalLink>
              {translate('和')}
              <LegalLink path="/xy-privacy.html">{translate('隐私条款')}</LegalLink>
            </>
          }
        />
      </div>
    </section>
  );
}
