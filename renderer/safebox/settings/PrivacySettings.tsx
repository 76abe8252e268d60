import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { channels } from '../../../bridge/channels';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Button, Loading, RetryButton, SettingRow } from '../../kit';
import { useSafeBoxSetupStatus } from '../safeBoxState';
import { useSafeBox } from '../service/useSafeBox';
import { IndependentPassword } from './IndependentPassword';
import {
  IndependentPasswordDeleteDialog,
  IndependentPasswordModifyDialog,
  IndependentPasswordSetDialog,
} from './IndependentPasswordDialogs';
import { SafeBoxPasswordModifyDialog } from './SafeBoxPasswordModifyDialog';
import { SafeBoxResetWizard } from './SafeBoxResetWizard';
import { SafeBoxSecuritySettingsDialog } from './SafeBoxSecuritySettingsDialog';
import { useLoaded } from './useLoaded';

/** The passwords of the account and of its safe box. */
export const PrivacySettings = () => (
  <>
    <h2>{translate('隐私设置')}</h2>
    <IndependentPasswordRow />
    <SafeBoxRows />
  </>
);

const independentDialogs = {
  set: IndependentPasswordSetDialog,
  modify: IndependentPasswordModifyDialog,
  delete: IndependentPasswordDeleteDialog,
};

function IndependentPasswordRow() {
  const platform = usePlatform();
  const [password] = useState(() => new IndependentPassword(platform));
  const [isSet, setIsSet] = useState<boolean>();
  const [open, setOpen] = useState<keyof typeof independentDialogs>();
  const Dialog = open && independentDialogs[open];

  useEffect(() => {
    // Without an answer it counts as not set, and the service refuses a second one. What was done meanwhile is newer.
    const keep = (answer: boolean) => setIsSet(known => known ?? answer);
    password.isSet().then(keep, () => {});
  }, [password]);

  const firstButton = useRef<HTMLButtonElement>(null);
  const close = () => setOpen(undefined);
  const finish = (isSetNow: boolean) => {
    flushSync(() => {
      setIsSet(isSetNow);
      close();
    });
    // The button that led here has gone.
    if (isSetNow !== isSet) firstButton.current?.focus();
  };
  return (
    <SettingRow
      title={translate('独立密码设置')}
      hint={translate('设置独立密码后，每次登录需验证独立密码才能访问文件')}
      tag={isSet ? translate('已开启') : undefined}
    >
      {isSet ? (
        <>
          <Button ref={firstButton} onClick={() => setOpen('modify')}>
            {translate('修改')}
          </Button>
          <Button theme="danger" variant="outline" onClick={() => setOpen('delete')}>
            {translate('删除')}
          </Button>
        </>
      ) : (
        <Button ref={firstButton} onClick={() => setOpen('set')}>
          {translate('设置密码')}
        </Button>
      )}
      {Dialog && <Dialog service={password} onDone={finish} onClose={close} />}
    </SettingRow>
  );
}

const safeBoxDialogs = {
  modify: SafeBoxPasswordModifyDialog,
  reset: SafeBoxResetWizard,
  security: SafeBoxSecuritySettingsDialog,
};

function SafeBoxRows() {
  const { ipc, window } = usePlatform();
  const { checkStatus } = useSafeBox();
  const { loaded, load } = useLoaded(() => checkStatus.runOrThrow(), translate('网络异常，请稍后重试'));
  const status = useSafeBoxSetupStatus();
  const [open, setOpen] = useState<keyof typeof safeBoxDialogs>();
  const Dialog = open && safeBoxDialogs[open];
  const isSetUp = status === 'ready' || status === 'vip_expired';

  const openBox = () => {
    ipc.send(channels.tab.navigate, '/safe-box');
    window.close();
  };
  return (
    <>
      <SettingRow
        title={translate('保险箱密码设置')}
        hint={
          loaded.state === 'failed' ? loaded.error : translate('保险箱密码用于加密保护保险箱中的私密文件')
        }
        tag={isSetUp ? translate('已开启') : undefined}
      >
        {isSetUp ? (
          <>
            <Button onClick={() => setOpen('modify')}>{translate('修改')}</Button>
            <Button onClick={() => setOpen('reset')}>{translate('重置')}</Button>
          </>
        ) : status !== 'unknown' ? (
          <Button onClick={openBox}>{translate('开启保险箱')}</Button>
        ) : loaded.state === 'failed' ? (
          <RetryButton onRetry={load} />
        ) : (
          <Loading delay={300} />
        )}
      </SettingRow>
      {isSetUp && (
        <SettingRow
          title={translate('保险箱安全设置')}
          hint={translate('配置保险箱的密码找回与身份验证方式')}
        >
          <Button onClick={() => setOpen('security')}>{translate('设置')}</Button>
        </SettingRow>
      )}
      {Dialog && <Dialog onClose={() => setOpen(undefined)} />}
    </>
  );
}
