import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { Button, Checkbox, NumberField, RadioGroup, SettingRow, Switch } from '../kit';
import { LanguageSelect } from './Fields';
import './samples.css';

export function SettingsScreen() {
  const [language, setLanguage] = useState('zh-CN');
  const [startup, setStartup] = useState(true);
  const [notify, setNotify] = useState(true);
  const [limit, setLimit] = useState('limited');
  const [speed, setSpeed] = useState(2048);
  return (
    <div className="sample-settings">
      <SettingRow title={translate('语言设置')} hint={translate('设置界面显示语言')}>
        <LanguageSelect value={language} onChange={setLanguage} />
      </SettingRow>
      <SettingRow title={translate('开机启动')} hint={translate('登录系统时自动启动Harbel')}>
        <Switch label={translate('开机启动')} checked={startup} onChange={setStartup} />
      </SettingRow>
      <SettingRow title={translate('桌面通知')} hint={translate('开启后将在桌面接收任务完成等通知')}>
        <Checkbox label={translate('下载任务通知')} checked={notify} onChange={setNotify} />
      </SettingRow>
      <SettingRow title={translate('传输速度')} hint={translate('限制上传和下载的最大速度')}>
        <RadioGroup
          label={translate('传输速度')}
          options={[
            { value: 'unlimited', label: translate('不限速') },
            { value: 'limited', label: translate('限速') },
          ]}
          value={limit}
          onChange={setLimit}
        />
        <NumberField
          label={translate('限速')}
          unit="KB/s"
          placeholder="0"
          value={speed}
          disabled={limit !== 'limited'}
          onChange={setSpeed}
        />
      </SettingRow>
      <SettingRow title={translate('授权管理')} hint={translate('管理已授权的第三方应用与设备')}>
        <Button>{translate('前往管理')}</Button>
      </SettingRow>
      <SettingRow
        title={translate('重置数据库')}
        hint={translate('清空本地数据库和缓存，重启后重新从服务器拉取全部数据')}
      >
        <Button theme="danger" variant="outline">
          {translate('立即重置')}
        </Button>
      </SettingRow>
    </div>
  );
}
