import type { VdBridge } from '../../../bridge/page/vdBridge';
import { makeDragDrop } from './dragDrop';
import { createIpcStorage } from './ipcStorage';
import type { AppEnvironment, CookieStore, PlatformAdapter } from './PlatformAdapter';
import { makeProgressBus } from './progressBus';

export interface DesktopPlatformOptions {
  env: AppEnvironment;
  /** The variables of the build, by name. */
  envEntries: Record<string, string>;
  bridge: VdBridge;
  appId: string;
}

export function createDesktopPlatform(options: DesktopPlatformOptions): PlatformAdapter {
  const { env, envEntries, bridge, appId } = options;
  return {
    runtime: { kind: 'desktop', is: kind => kind === 'desktop' },
    env: { get: () => env, read: name => envEntries[name] },
    app: { getVersion: () => env.version, getAppId: () => appId },
    os: systemOf(navigator.userAgent),
    auth: bridge.auth,
    fs: bridge.fs,
    ipc: bridge.ipc,
    clipboard: bridge.clipboard,
    window: bridge.window,
    storage: createIpcStorage(bridge.ipc),
    cookie: makeSilentCookies(),
    progressBus: makeProgressBus(bridge.ipc),
    autoUpdate: bridge.autoUpdate,
    download: bridge.download,
    dragdrop: makeDragDrop(),
    network: bridge.network,
    notification: bridge.notification,
    shell: bridge.shell,
    tray: bridge.tray,
    upload: bridge.upload,
    player: { available: true, ...bridge.player },
    nativeOpen: bridge.nativeOpen,
  };
}

function systemOf(userAgent: string): PlatformAdapter['os'] {
  return {
    platform: /mac/i.test(userAgent) ? 'mac' : /linux/i.test(userAgent) ? 'linux' : 'win',
    arch: /arm|aarch/i.test(userAgent) ? 'arm64' : 'x64',
  };
}

/** The host owns the credential and its cookies; a page's attempt to write one is told once. */
function makeSilentCookies(): CookieStore {
  let warned = false;
  const warn = (method: string) => {
    if (warned) return;
    warned = true;
    console.warn(
      `[platform] cookie.${method} is a no-op on desktop; credentials are managed by main-process credentialStore.`,
    );
  };
  return { set: () => warn('set'), delete: () => warn('delete') };
}
