import { useEffect, useState } from 'react';
import { buildVersionContract } from '../foundation/helpers/versionContract';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Button } from '../kit';
import { displayVersion } from './displayVersion';

const copiedShownMs = 2000;

/** What the update service is told of this client. Who helps with a fault asks for it. */
export function VersionIdentity() {
  const platform = usePlatform();
  const identity = buildVersionContract(platform);
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(setCopied, copiedShownMs, false);
    return () => clearTimeout(timer);
  }, [isCopied]);

  const copy = () =>
    platform.clipboard.writeText(JSON.stringify(identity, null, 2)).then(
      () => setCopied(true),
      () => {},
    );
  const rows = {
    [translate('产品')]: 'Harbel',
    [translate('版本号')]: displayVersion(identity.version),
    [translate('通道')]: translate('正式版'),
    [translate('环境')]: identity.env,
    [translate('构建号')]: identity.buildId,
    [translate('流量标识')]: identity.clientId,
    AppId: identity.appId,
    [translate('平台')]: identity.platform === 'mac' ? 'macOS' : 'Windows',
    [translate('架构')]: identity.arch,
  };
  return (
    <section className="settings-identity">
      <h3>{translate('版本身份')}</h3>
      <Button size="small" onClick={() => void copy()}>
        {isCopied ? translate('已复制') : translate('复制版本身份')}
      </Button>
      <dl>
        {Object.entries(rows).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
