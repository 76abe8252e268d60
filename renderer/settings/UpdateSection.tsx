import { useEffect, useRef, useState } from 'react';
import { channels } from '../../bridge/channels';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { AppIcon, Button, Checkbox } from '../kit';
import { displayVersion } from './displayVersion';
import type { Setting } from './hostSettings';
import { afterCheck, afterEvent, noUpdate, type UpdateStep } from './updateSteps';

export function UpdateSection({ autoUpdate }: { autoUpdate: Setting<boolean> }) {
  const { app } = usePlatform();
  const { step, check, download, install } = useUpdate(autoUpdate.value);
  const { state, version, notes } = step;
  const isBusy = state === 'checking' || state === 'downloading';
  const act = state === 'available' ? download : state === 'ready' ? install : check;
  return (
    <div className="settings-update">
      <AppIcon size={64} />
      <h2>Valdren Harbel</h2>
      <p className="settings-soft">
        {translate('版本 {{displayVersion}}', { displayVersion: displayVersion(app.getVersion()) })}
      </p>
      {state === 'available' ? (
        <div className="settings-update__offer">
          <strong>{translate('发现新版本 v{{latestVersion}}', { latestVersion: version })}</strong>
          {notes.map((line, position) => (
            <p key={position}>{line}</p>
          ))}
        </div>
      ) : (
        <p role="status" className={state === 'error' ? 'settings-update__failure' : undefined}>
          {resultText(step)}
        </p>
      )}
      <Button theme="primary" loading={isBusy} onClick={() => void act()}>
        {buttonText(step)}
      </Button>
      <Checkbox
        label={translate('开启自动升级')}
        checked={autoUpdate.value}
        onChange={isOn => autoUpdate.change(() => isOn)}
      />
    </div>
  );
}

function resultText({ state, version }: UpdateStep): string {
  if (state === 'latest') return translate('当前已是最新版本');
  if (state === 'forAdministrator') return translate('当前系统不支持自动更新，请联系安装 Harbel 的管理员');
  if (state === 'error') return translate('更新失败，请稍后重试');
  if (state !== 'ready' || !version) return '';
  return translate('新版本 v{{latestVersion}} 已下载完成，重启后生效', { latestVersion: version });
}

function buttonText({ state, percent }: UpdateStep): string {
  switch (state) {
    case 'checking':
      return translate('检查中...');
    case 'downloading':
      return percent === undefined
        ? translate('正在下载更新...')
        : translate('正在下载更新 {{floor}}%...', { floor: Math.floor(percent) });
    case 'available':
      return translate('立即更新');
    case 'ready':
      return translate('重启更新');
    default:
      return translate('检查更新');
  }
}

/** Looks for a newer client when asked, and by itself once while the section is shown. */
function useUpdate(checksByItself: boolean) {
  const { autoUpdate, ipc } = usePlatform();
  const [step, setStep] = useState(noUpdate);
  const hasChecked = useRef(false);

  const attempt = async (act: () => Promise<unknown>) => {
    try {
      await act();
    } catch {
      setStep(now => ({ ...now, state: 'error' }));
    }
  };
  const check = () =>
    attempt(async () => {
      setStep({ ...noUpdate, state: 'checking' });
      const answer = await ipc.invoke(channels.app.checkUpdate);
      // One that is ready meanwhile has come by itself.
      setStep(now => (now.state === 'checking' ? afterCheck(answer) : now));
    });

  useEffect(() => autoUpdate.onUpdateEvent(event => setStep(now => afterEvent(now, event))), [autoUpdate]);
  useEffect(() => {
    if (!checksByItself || hasChecked.current) return;
    hasChecked.current = true;
    if (step.state !== 'downloading' && step.state !== 'ready') void check();
  });

  return {
    step,
    check,
    /** The host tells when it is there. */
    download: () =>
      attempt(() => {
        setStep(now => ({ ...now, state: 'downloading', percent: undefined }));
        return autoUpdate.downloadUpdate();
      }),
    install: () => attempt(() => autoUpdate.quitAndInstall()),
  };
}
