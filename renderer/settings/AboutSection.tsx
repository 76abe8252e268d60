import { useRef, useState } from 'react';
import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import type { LogDays } from '../../common/bridgeRecords';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { AppIcon, Button, SettingRow } from '../kit';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import { displayVersion } from './displayVersion';
import { LogExportDialog } from './LogExportDialog';
import { VersionIdentity } from './VersionIdentity';

const site = vdBuild.siteAddress;

const documents = () => [
  { title: translate('用户协议'), address: `${site}/xy.html` },
  { title: translate('隐私政策'), address: `${site}/xy-privacy.html` },
  { title: translate('会员服务协议'), address: `${site}/agreement.html` },
  { title: translate('个人信息收集清单'), address: `${site}/collected-data.html` },
  { title: translate('第三方信息共享清单'), address: `${site}/shared-data.html` },
];

export function AboutSection() {
  const { app, ipc } = usePlatform();
  const { inBrowser } = useOpenAddress();
  const [isIdentityShown, clickLogo] = useFifthClick();
  const [isExporting, setExporting] = useState(false);
  const [logDays, setLogDays] = useState<LogDays>(7);
  const version = displayVersion(app.getVersion());
  return (
    <>
      <div className="settings-about">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: for the support alone, and no control */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
        <div onClick={clickLogo}>
          <AppIcon size={48} />
        </div>
        <div>
          <h2>Harbel</h2>
          <p className="settings-soft">{translate('版本 {{displayVersion}}', { displayVersion: version })}</p>
        </div>
      </div>
      {isIdentityShown && <VersionIdentity />}
      <SettingRow title={translate('官方网站')}>
        <Button variant="text" onClick={() => void inBrowser(site)}>
          {new URL(site).hostname}
        </Button>
      </SettingRow>
      {documents().map(({ title, address }) => (
        <SettingRow key={address} title={title}>
          <Button aria-label={`${translate('查看')} ${title}`} onClick={() => void inBrowser(address)}>
            {translate('查看')}
          </Button>
        </SettingRow>
      ))}
      <SettingRow title={translate('日志导出')}>
        <Button onClick={() => setExporting(true)}>{translate('导出')}</Button>
      </SettingRow>
      <SettingRow title={translate('网络诊断')}>
        <Button onClick={() => void ipc.invoke(channels.netdiag.open)}>{translate('打开')}</Button>
      </SettingRow>
      {isExporting && (
        <LogExportDialog days={logDays} onDaysChange={setLogDays} onClose={() => setExporting(false)} />
      )}
      <p className="settings-soft settings-about__notice">{translate('版权所有 © Valdren，保留所有权利')}</p>
    </>
  );
}

const clicksNeeded = 5;
const longestPause = 1000;

/** Turns over at each fifth click of a quick row. */
function useFifthClick(): [isOn: boolean, click: () => void] {
  const [isOn, setOn] = useState(false);
  const row = useRef({ clicks: 0, last: 0 });
  const click = () => {
    const now = Date.now();
    const clicks = now - row.current.last < longestPause ? row.current.clicks + 1 : 1;
    row.current = { clicks: clicks % clicksNeeded, last: now };
    if (clicks === clicksNeeded) setOn(!isOn);
  };
  return [isOn, click];
}
