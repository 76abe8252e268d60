export type Theme = 'light' | 'dark';
export type Language = 'zh-CN' | 'en-US';

export interface NotificationSettings {
  /** Whether desktop notifications are shown at all. */
  enabled: boolean;
  items: {
    download: boolean;
    upload: boolean;
    backup: boolean;
    bt: boolean;
    shareLink: boolean;
    other: boolean;
  };
}

export interface ProxySettings {
  type: 'none' | 'http' | 'socks5';
  host: string;
  /** 0 when unset. */
  port: number;
  username: string;
  password: string;
}

export type SpeedLimitType = 'unlimited' | 'limited';

export interface TransferSettings {
  /** The cloud folder for uploads; empty when none is chosen. */
  uploadDirKey: string;
  /** What that folder is called on the screen. */
  uploadPath: string;
  /** The local folder for downloads; empty when none is chosen. */
  downloadPath: string;
  /** Download there without asking each time. */
  useDefaultDownloadPath: boolean;
  /** -1 leaves it to the engine. */
  uploadParallelTasks: number;
  downloadParallelTasks: number;
  uploadSpeedLimitType: SpeedLimitType;
  /** In KB/s, while the type is "limited". */
  uploadSpeedLimitValue: number;
  downloadSpeedLimitType: SpeedLimitType;
  downloadSpeedLimitValue: number;
  /** Keep the computer awake while transfers run. */
  preventSleep: boolean;
}

export const defaultNotification: NotificationSettings = {
  enabled: true,
  items: { download: true, upload: true, backup: true, bt: true, shareLink: true, other: true },
};

export const noProxy: ProxySettings = { type: 'none', host: '', port: 0, username: '', password: '' };

/** Settings are kept as they are typed: one without an address or a port is none yet. */
export function usableProxy(proxy: ProxySettings): ProxySettings {
  const host = proxy.host.trim();
  return proxy.type !== 'none' && host && proxy.port > 0 ? { ...proxy, host } : noProxy;
}

export const largestPort = 65535;
/** A name or an address, that of the sixth version in brackets. */
const hostName = /^(\[[\da-f:.]+\]|[^\s/\\?#@:[\]]+)$/i;

/** Whether no field is wrong. An empty one may be: somebody is still typing. */
export const canBeProxy = ({ type, host, port }: ProxySettings): boolean =>
  type === 'none' ||
  (hostName.test(host.trim() || 'localhost') && Number.isInteger(port) && port >= 0 && port <= largestPort);

export const defaultTransfer: TransferSettings = {
  uploadDirKey: '',
  uploadPath: '',
  downloadPath: '',
  useDefaultDownloadPath: false,
  uploadParallelTasks: -1,
  downloadParallelTasks: -1,
  uploadSpeedLimitType: 'unlimited',
  uploadSpeedLimitValue: 0,
  downloadSpeedLimitType: 'unlimited',
  downloadSpeedLimitValue: 0,
  preventSleep: false,
};
