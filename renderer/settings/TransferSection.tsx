import { useState } from 'react';
import type { ProxySettings, SpeedLimitType, TransferSettings } from '../../common/settings';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Button, Checkbox, NumberField, RadioGroup, Select, SettingRow, Switch } from '../kit';
import type { Setting } from './hostSettings';
import { ProxyDialog } from './ProxyDialog';

interface TransferSectionProps {
  transfer: Setting<TransferSettings>;
  proxy: Setting<ProxySettings>;
  /** Where downloads go as long as nobody has chosen a folder. */
  downloadFolder: string;
}

const directions = () =>
  [
    {
      label: translate('上传'),
      tasks: 'uploadParallelTasks',
      limitType: 'uploadSpeedLimitType',
      limit: 'uploadSpeedLimitValue',
    },
    {
      label: translate('下载'),
      tasks: 'downloadParallelTasks',
      limitType: 'downloadSpeedLimitType',
      limit: 'downloadSpeedLimitValue',
    },
  ] as const;

const taskCounts = () => [
  { value: -1, label: translate('智能（推荐）') },
  ...Array.from({ length: 10 }, (_, before) => ({
    value: before + 1,
    label: translate('{{n}} 个', { n: before + 1 }),
  })),
];

const limitTypes = (): { value: SpeedLimitType; label: string }[] => [
  { value: 'unlimited', label: translate('不限速') },
  { value: 'limited', label: translate('限速') },
];

export function TransferSection({ transfer, proxy, downloadFolder }: TransferSectionProps) {
  const { fs } = usePlatform();
  const [isProxyOpen, setProxyOpen] = useState(false);
  const { value } = transfer;
  const set = (changed: Partial<TransferSettings>) =>
    void transfer.change(stored => ({ ...stored, ...changed }));

  const chooseFolder = async () => {
    const [downloadPath] = (await fs.pickFiles({ openDirectory: true })).filePaths;
    if (downloadPath) set({ downloadPath });
  };
  return (
    <>
      <h2>{translate('传输设置')}</h2>
      <SettingRow
        cutsHint
        title={translate('下载位置')}
        hint={value.downloadPath || downloadFolder}
        below={
          <Checkbox
            label={translate('设置为默认路径（下载时不再每次询问）')}
            checked={value.useDefaultDownloadPath}
            onChange={useDefaultDownloadPath => set({ useDefaultDownloadPath })}
          />
        }
      >
        <Button onClick={() => void chooseFolder()}>{translate('更改')}</Button>
      </SettingRow>
      <SettingRow title={translate('并行任务')} hint={translate('同时进行的传输任务数量')}>
        {directions().map(({ label, tasks }) => (
          <div key={tasks} className="settings-choice">
            <span className="settings-soft">{label}</span>
            <Select
              label={`${translate('并行任务')} ${label}`}
              options={taskCounts()}
              value={value[tasks]}
              onChange={count => set({ [tasks]: count })}
            />
          </div>
        ))}
      </SettingRow>
      <SettingRow
        title={translate('传输速度')}
        hint={translate('限制上传和下载的最大速度')}
        below={directions().map(({ label, limitType, limit }) => (
          <div key={limit} className="settings-line">
            <span className="settings-soft settings-direction">{label}</span>
            <RadioGroup
              label={label}
              options={limitTypes()}
              value={value[limitType]}
              onChange={type => set({ [limitType]: type })}
            />
            <NumberField
              label={`${translate('限速')} ${label}`}
              unit="KB/s"
              placeholder="0"
              value={value[limit]}
              disabled={value[limitType] !== 'limited'}
              onChange={speed => set({ [limit]: speed })}
            />
          </div>
        ))}
      />
      <SettingRow title={translate('睡眠设置')} hint={translate('有传输任务时阻止电脑进入睡眠')}>
        <Switch
          label={translate('有传输任务时电脑不睡眠')}
          checked={value.preventSleep}
          onChange={preventSleep => set({ preventSleep })}
        />
      </SettingRow>
      <SettingRow title={translate('代理设置')} hint={translate('配置网络代理服务器')}>
        <Button onClick={() => setProxyOpen(true)}>{translate('配置')}</Button>
      </SettingRow>
      {isProxyOpen && <ProxyDialog proxy={proxy} onClose={() => setProxyOpen(false)} />}
    </>
  );
}
