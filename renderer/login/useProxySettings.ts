import { useEffect, useState } from 'react';
import '../../bridge/page/globals';
import { noProxy, type ProxySettings } from '../../common/settings';
import { textOfError } from '../../common/textOfError';
import { createLogger } from '../foundation/log';

const log = createLogger('LoginPage');
const shownSavedMs = 800;

type ProxyForm = Omit<ProxySettings, 'port'> & { port: string };

/** The stored proxy in the fields of a form. After saving, the form closes by itself. */
export function useProxySettings(close: () => void) {
  const [form, setForm] = useState<ProxyForm>({ ...noProxy, port: '' });
  const [state, setState] = useState<'editing' | 'saving' | 'saved' | 'failed'>('editing');

  useEffect(() => {
    let isOpen = true;
    vdBridge.settings.getProxy().then(
      stored => {
        if (isOpen && stored && stored.type !== 'none')
          setForm({ ...stored, port: stored.port > 0 ? String(stored.port) : '' });
      },
      error => log.warn(`代理配置回填失败: ${textOfError(error)}`),
    );
    return () => {
      isOpen = false;
    };
  }, []);

  useEffect(() => {
    if (state !== 'saved') return;
    const timer = setTimeout(close, shownSavedMs);
    return () => clearTimeout(timer);
  }, [state, close]);

  const save = async () => {
    setState('saving');
    try {
      await vdBridge.settings.setProxy(toSettings(form));
      setState('saved');
    } catch (error) {
      log.error(`代理设置保存失败: ${textOfError(error)}`);
      setState('failed');
    }
  };

  return {
    form,
    state,
    canSave: form.type === 'none' || Boolean(form.host.trim() && form.port),
    change: (fields: Partial<ProxyForm>) => setForm(current => ({ ...current, ...fields })),
    save,
  };
}

function toSettings({ type, host, port, username, password }: ProxyForm): ProxySettings {
  if (type === 'none') return noProxy;
  return { type, host: host.trim(), port: Number(port), username: username.trim(), password };
}
