import { useState } from 'react';
import { canBeProxy, largestPort, type ProxySettings } from '../../common/settings';
import { translate } from '../foundation/i18n/i18n';
import { Field, Input, ModalDialog, Select } from '../kit';
import type { Setting } from './hostSettings';

const types = (): { value: ProxySettings['type']; label: string }[] => [
  { value: 'none', label: translate('不使用代理') },
  { value: 'http', label: translate('HTTP 代理') },
  { value: 'socks5', label: translate('SOCKS5 代理') },
];

/**
 * What is typed is saved at once. When no proxy can be so, it stays in the fields alone, and what was there before holds:
 * half of a wrong address would cut the client off.
 */
export function ProxyDialog({ proxy, onClose }: { proxy: Setting<ProxySettings>; onClose: () => void }) {
  const [before] = useState(proxy.value);
  const [typed, setTyped] = useState<ProxySettings>();
  const shown = typed ?? proxy.value;
  const set = (changed: Partial<ProxySettings>) => {
    const next = { ...shown, ...changed };
    setTyped(next);
    // Whole: a port alone would join the address before.
    void proxy.change(() => (canBeProxy(next) ? next : before));
  };
  const hasFailed = typed && (proxy.hasFailed || !canBeProxy(typed));
  const failure = hasFailed ? translate('保存失败，请重试') : undefined;
  const isPortWrong = shown.port > largestPort;
  const disabled = shown.type === 'none';
  const optional = translate('可选');
  return (
    <ModalDialog open title={translate('代理设置')} width={480} onClose={onClose}>
      <div className="settings-fields">
        <Field isGroup label={translate('代理类型')}>
          <Select
            label={translate('代理类型')}
            options={types()}
            value={shown.type}
            onChange={type => set({ type })}
          />
        </Field>
        <Field label={translate('地址')}>
          <Input
            placeholder="127.0.0.1"
            disabled={disabled}
            value={shown.host}
            error={isPortWrong ? undefined : failure}
            onChange={host => set({ host })}
          />
        </Field>
        <Field label={translate('端口')}>
          <Input
            placeholder="1080"
            inputMode="numeric"
            disabled={disabled}
            value={shown.port ? String(shown.port) : ''}
            error={isPortWrong ? failure : undefined}
            onChange={port => set({ port: Number.parseInt(port, 10) || 0 })}
          />
        </Field>
        <Field label={translate('用户名')}>
          <Input
            placeholder={optional}
            disabled={disabled}
            value={shown.username}
            onChange={username => set({ username })}
          />
        </Field>
        <Field label={translate('密码')}>
          <Input
            password
            placeholder={optional}
            disabled={disabled}
            value={shown.password}
            onChange={password => set({ password })}
          />
        </Field>
      </div>
    </ModalDialog>
  );
}
