import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, LoadErrorState, Loading } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { useSafeBoxUnlocked } from '../safeBoxState';
import { safeBoxPageAid, safeBoxVipPageUrl } from '../vipPrompt';
import { SafeBoxBrowser } from './browser/SafeBoxBrowser';
import { SafeBoxGuide } from './SafeBoxGuide';
import { SafeBoxSetupWizard } from './SafeBoxSetupWizard';
import { SafeBoxUnlockForm } from './SafeBoxUnlockForm';
import { useBoxStatus } from './useBoxStatus';
import './FilesSafeBoxPage.css';

/** The safe box, or what has to be done before it opens. */
export function FilesSafeBoxPage() {
  const { status, failure, check } = useBoxStatus();
  const isUnlocked = useSafeBoxUnlocked();
  const isThere = status === 'ready' || status === 'vip_expired';
  // Whatever is known of the content lives in the browser alone, and ends with it.
  if (isThere && isUnlocked) return <SafeBoxBrowser />;
  return (
    <div className="vd-safebox-page safe-box-gate">
      {status === 'unknown' &&
        (failure === undefined ? (
          <Loading delay={250} text={translate('正在检查保险箱状态...')} />
        ) : (
          <LoadErrorState message={translate('保险箱加载失败')} hint={failure} onRetry={check} />
        ))}
      {status === 'not_member' && <MemberGuide />}
      {status === 'not_setup' && <SetupGuide />}
      {isThere && (
        <SafeBoxGuide
          title={translate('验证保险箱密码')}
          hint={translate('输入密码后即可访问保险箱内的文件')}
        >
          <SafeBoxUnlockForm />
        </SafeBoxGuide>
      )}
    </div>
  );
}

function MemberGuide() {
  const { signedIn } = useOpenAddress();
  return (
    <SafeBoxGuide title={translate('专属密码 无痕操作')} hint={translate('会员专享文件保险，隐私文件更安全')}>
      <Button theme="lamp" onClick={() => void signedIn(safeBoxVipPageUrl(safeBoxPageAid))}>
        {translate('开通会员')}
      </Button>
    </SafeBoxGuide>
  );
}

function SetupGuide() {
  const [isSettingUp, setSettingUp] = useState(false);
  const close = () => setSettingUp(false);
  return (
    <SafeBoxGuide
      title={translate('开启保险箱')}
      hint={translate('设置保险箱密码，为重要文件加一把锁，只有验证密码后才能查看')}
    >
      <Button theme="primary" onClick={() => setSettingUp(true)}>
        {translate('开启保险箱')}
      </Button>
      {isSettingUp && <SafeBoxSetupWizard onCompleted={close} onCancel={close} />}
    </SafeBoxGuide>
  );
}
