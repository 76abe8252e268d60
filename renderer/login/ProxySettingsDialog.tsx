import { translate } from '../foundation/i18n/i18n';
import { Button, Field, Input, ModalDialog, NoticeBar, RadioGroup } from '../kit';
import { useProxySettings } from './useProxySettings';

export function ProxySettingsDialog({ onClose }: { onClose: () => void }) {
  const { form, state, canSave, change, save } = useProxySettings(onClose);
  return (
    <ModalDialog open title={translate('代理设置')} width={360} onClose={onClose} closeOnBackdrop>
      {state === 'saved' ? (
        <p role="status">{translate('✓ 代理设置已保存')}</p>
      ) : (
        <div className="proxy-form">
          {state === 'failed' && <NoticeBar isNews theme="danger" text={translate('保存失败，请重试')} />}
          <Field isGroup label={translate('代理类型')}>
            <RadioGroup
              label={translate('代理类型')}
              value={form.type}
              onChange={type => change({ type })}
              options={[
                { value: 'none', label: translate('不使用代理') },
                { value: 'http', label: 'HTTP' },
                { value: 'socks5', label: 'SOCKS5' },
              ]}
            />
          </Field>
          {form.type !== 'none' && (
            <div className="proxy-fields">
              <Field label={translate('主机')}>
                <Input value={form.host} placeholder="127.0.0.1" onChange={host => change({ host })} />
              </Field>
              <Field label={translate('端口')}>
                <Input
                  value={form.port}
                  placeholder="8080"
                  inputMode="numeric"
                  onChange={port => change({ port: port.replace(/[^0-9]/g, '') })}
                />
              </Field>
              <Field label={translate('用户名（可选）')}>
                <Input
                  value={form.username}
                  placeholder={translate('可选')}
                  onChange={username => change({ username })}
                />
              </Field>
              <Field label={translate('密码（可选）')}>
                <Input
                  password
                  value={form.password}
                  placeholder={translate('可选')}
                  onChange={password => change({ password })}
                />
              </Field>
            </div>
          )}
          <Button theme="primary" block loading={state === 'saving'} disabled={!canSave} onClick={save}>
            {state === 'saving' ? translate('保存中...') : translate('保存')}
          </Button>
        </div>
      )}
    </ModalDialog>
  );
}
