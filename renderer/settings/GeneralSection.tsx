import { useEffect, useState } from 'react';
import { channels } from '../../bridge/channels';
import type { NotificationSettings } from '../../common/settings';
import { currentLanguage, type Language, translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Button, Checkbox, ConfirmDialog, Select, SettingRow, Switch } from '../kit';
import { attempt } from '../kit/message/attempt';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import type { Setting } from './hostSettings';

interface GeneralSectionProps {
  autoStart: Setting<boolean>;
  notification: Setting<NotificationSettings>;
}

export const GeneralSection = ({ autoStart, notification }: GeneralSectionProps) => (
  <>
    <LanguageRow />
    <SettingRow title={translate('开机启动')} hint={translate('登录系统时自动启动Harbel')}>
      <Switch
        label={translate('登录时自动启动Harbel')}
        checked={autoStart.value}
        onChange={starts => autoStart.change(() => starts)}
      />
    </SettingRow>
    <NotificationRow {...notification} />
    <AuthorizationRow />
    <ResetRow />
  </>
);

const languages: { value: Language; label: string }[] = [
  { value: 'zh-CN', label: '简体中文' },
  { value: 'en-US', label: 'English' },
];

function LanguageRow() {
  const { ipc } = usePlatform();
  // All pages are loaded anew in the other language, this one, too. It then gives the focus back to this row.
  const choose = (language: Language) => {
    if (language === currentLanguage()) return;
    history.replaceState('language', '');
    void attempt(() => ipc.invoke(channels.settings.setLanguage, language), translate('保存失败，请重试'));
  };
  useEffect(() => history.replaceState(null, ''), []);
  return (
    <SettingRow title={translate('语言设置')} hint={translate('设置界面显示语言')}>
      <Select
        label={translate('界面语言')}
        options={languages}
        value={currentLanguage()}
        autoFocus={history.state === 'language'}
        onChange={choose}
      />
    </SettingRow>
  );
}

const notificationItems = () =>
  [
    { kind: 'download', label: translate('下载任务通知') },
    { kind: 'upload', label: translate('上传任务通知') },
  ] as const;

function NotificationRow({ value, change }: Setting<NotificationSettings>) {
  return (
    <SettingRow
      title={translate('桌面通知')}
      hint={translate('开启后将在桌面接收任务完成等通知')}
      below={
        <div className="settings-line">
          {notificationItems().map(({ kind, label }) => (
            <Checkbox
              key={kind}
              label={label}
              disabled={!value.enabled}
              // A record of an older client may have none.
              checked={Boolean(value.items?.[kind])}
              onChange={isOn => change(now => ({ ...now, items: { ...now.items, [kind]: isOn } }))}
            />
          ))}
        </div>
      }
    >
      <Switch
        label={translate('开启桌面通知')}
        checked={value.enabled}
        onChange={enabled => change(now => ({ ...now, enabled }))}
      />
    </SettingRow>
  );
}

function AuthorizationRow() {
  const { signedIn } = useOpenAddress();
  return (
    <SettingRow title={translate('授权管理')} hint={translate('管理已授权的第三方应用与设备')}>
      <Button
        aria-label={translate('前往授权管理')}
        onClick={() => void signedIn(`${vdBuild.siteAddress}/authorize`)}
      >
        {translate('前往管理')}
      </Button>
    </SettingRow>
  );
}

function ResetRow() {
  const { ipc } = usePlatform();
  const [state, setState] = useState<'idle' | 'asking' | 'resetting'>('idle');
  const reset = async () => {
    setState('resetting');
    // The client starts anew, unless it fails or somebody thinks better of it.
    await attempt(() => ipc.invoke(channels.settings.resetCache));
    setState('idle');
  };
  const isResetting = state === 'resetting';
  return (
    <SettingRow
      title={translate('重置数据库')}
      hint={translate('清空本地数据库和缓存，重启后重新从服务器拉取全部数据')}
    >
      <Button theme="danger" variant="outline" loading={isResetting} onClick={() => setState('asking')}>
        {isResetting ? translate('重置中...') : translate('立即重置')}
      </Button>
      <ConfirmDialog
        danger
        open={state === 'asking'}
        title={translate('重置数据库')}
        content={translate('确定要重置数据库吗？将清空本地所有缓存数据，应用将自动重启。')}
        detail={translate('未完成的传输任务将被取消，未下载完的文件将从磁盘删除。')}
        onConfirm={() => void reset()}
        onCancel={() => setState('idle')}
      />
    </SettingRow>
  );
}
