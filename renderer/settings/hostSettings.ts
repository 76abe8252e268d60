import { useEffect, useState, useSyncExternalStore } from 'react';
import { channels } from '../../bridge/channels';
import { defaultNotification, defaultTransfer, noProxy } from '../../common/settings';
import { translate } from '../foundation/i18n/i18n';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { usePlatform } from '../foundation/platform/usePlatform';
import { showFailure } from '../kit/message/feedbackToast';
import { type Change, StoredSetting } from './StoredSetting';

const { settings, app } = channels;

type Ipc = PlatformAdapter['ipc'];

const storedSettings = (ipc: Ipc) => ({
  autoStart: new StoredSetting(
    {
      read: async () => (await ipc.invoke(settings.getAutoStart)).enabled,
      write: enable => ipc.invoke(settings.setAutoStart, { enable }),
    },
    false,
  ),
  autoUpdate: new StoredSetting(
    {
      read: async () => (await ipc.invoke(app.getAutoUpdate)).enabled,
      write: enable => ipc.invoke(app.setAutoUpdate, { enable }),
    },
    true,
  ),
  notification: new StoredSetting(
    {
      read: () => ipc.invoke(settings.getNotification),
      write: notification => ipc.invoke(settings.setNotification, notification),
    },
    defaultNotification,
  ),
  proxy: new StoredSetting(
    {
      read: () => ipc.invoke(settings.getProxy),
      write: proxy => ipc.invoke(settings.setProxy, proxy),
    },
    noProxy,
  ),
  transfer: new StoredSetting(
    {
      read: () => ipc.invoke(settings.getTransfer),
      write: transfer => ipc.invoke(settings.setTransfer, transfer),
    },
    defaultTransfer,
  ),
});

/** A setting as a section gets it. */
export interface Setting<Value> {
  value: Value;
  /** The last change wasn't taken. */
  hasFailed: boolean;
  change(change: Change<Value>): Promise<void>;
}

function useStored<Value>(stored: StoredSetting<Value>): Setting<Value> {
  const shown = useSyncExternalStore(stored.subscribe, stored.get);
  return { ...shown, change: stored.change };
}

/** Whoever has changed it here hears when that wasn't taken. */
function useTold<Value>(stored: StoredSetting<Value>): Setting<Value> {
  const setting = useStored(stored);
  const { hasFailed } = setting;
  useEffect(() => {
    if (hasFailed) showFailure(translate('保存失败，请重试'));
  }, [hasFailed]);
  return setting;
}

/** The only place that asks the host for settings, and the only one that changes them. */
export function useHostSettings() {
  const { ipc } = usePlatform();
  const [stored] = useState(() => storedSettings(ipc));
  const [downloadFolder, setDownloadFolder] = useState('');
  const [isLoaded, setLoaded] = useState(false);

  useEffect(() => {
    const load = () =>
      Promise.all([
        ...Object.values(stored).map(setting => setting.load()),
        ipc.invoke(settings.getDownloadPath).then(setDownloadFolder, () => {}),
      ]);
    void load().then(() => setLoaded(true));
    // Other windows save settings, too.
    const stop = ipc.on(settings.transferChanged, () => void stored.transfer.load());
    const reload = () => void load();
    addEventListener('focus', reload);
    return () => {
      stop();
      removeEventListener('focus', reload);
    };
  }, [ipc, stored]);

  return {
    autoStart: useTold(stored.autoStart),
    autoUpdate: useTold(stored.autoUpdate),
    notification: useTold(stored.notification),
    transfer: useTold(stored.transfer),
    /** Its dialog tells itself what wasn't saved. */
    proxy: useStored(stored.proxy),
    /** Where downloads go as long as nobody has chosen a folder. */
    downloadFolder,
    isLoaded,
  };
}
