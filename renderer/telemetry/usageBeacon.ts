import { channels } from '../../bridge/channels';
import type {} from '../../bridge/page/globals';
import { clientAppId } from '../../common/clientAppId';
import type { UsageDetails, UsageEventName } from '../../common/telemetry/usageEvents';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { readPersistedString, writePersistedString } from '../foundation/platform/persistedString';
import { findPlatform } from '../foundation/platform/registry';
import type { AppStore } from '../foundation/store/appState';
import type { FileKind } from './classifyFileKind';
import { UsageBeacons } from './UsageBeacons';

let store: Pick<AppStore, 'getState'> | undefined;
let beacons: UsageBeacons | undefined;

/** Whose account and kind of sign-in the events name. */
export function setBeaconStore(pageStore: AppStore): void {
  store = pageStore;
}

/** Tells the collector of one event. */
export function sendUsageBeacon(name: UsageEventName, fields: { common_ext?: UsageDetails } = {}): void {
  const platform = findPlatform();
  // The gallery and tests have screens and services without a client around them.
  if (!platform || !globalThis.vdBuild.beaconHost) return;
  beacons ??= startBeacons(platform);
  beacons.add(name, fields.common_ext);
}

/** One for the page, which has one collector. */
function startBeacons(platform: PlatformAdapter): UsageBeacons {
  const { beaconHost: hostname, beaconChannel: channel, siteAddress } = globalThis.vdBuild;
  const { href: address } = Object.assign(new URL('/kv', siteAddress), { hostname });
  const made = new UsageBeacons({
    address,
    channel,
    appId: clientAppId(platform.os.platform === 'mac'),
    appVersion: platform.app.getVersion(),
    currentAccount() {
      const { uin, loginType } = store?.getState().auth ?? {};
      const isNamed = loginType === 'yelk' || loginType === 'tolvo';
      return { uin: uin ?? '', uin_type: isNamed ? loginType : 'tolvo_openid' };
    },
    getCredential: () => platform.auth.getCredential(),
    read: readPersistedString,
    write: writePersistedString,
    // Each request of a page's own costs the browser ten times as much.
    send: addresses => platform.ipc.send(channels.network.sendBeacons, addresses),
    sendLeaving: target => void navigator.sendBeacon(target),
  });
  addEventListener('beforeunload', () => made.sendAll());
  return made;
}

export const beaconLoginSuccess = () => sendUsageBeacon('login-success-click');
export const beaconLoginFail = () => sendUsageBeacon('login-fail-click');
export const beaconVipPayPage = () => sendUsageBeacon('harbel-vip_paypage-click');
export const beaconSaveProgress = () => sendUsageBeacon('save-progress-clk');
export const beaconVipEntry = () => sendUsageBeacon('vip-entry-click');
export const beaconUploadEntrance = () => sendUsageBeacon('upload-entrance-click');
export const beaconUploadFolder = () => sendUsageBeacon('upload-folder-click');
export const beaconUploadDrag = () => sendUsageBeacon('upload-drag-click');
export const beaconHighSpeed = () => sendUsageBeacon('high-speed-clk');
export const beaconSharePanelShow = () => sendUsageBeacon('web-share_panel-show');
export const beaconSearchHomepageShow = () => sendUsageBeacon('search-homepage-show');
export const beaconSearchResultShow = () => sendUsageBeacon('search-result-show');
export const beaconExpandTipsShow = () => sendUsageBeacon('expand_tips-show');
export const beaconClientSettingShow = () => sendUsageBeacon('client-setting-show');
export const beaconPaySuccess = () => sendUsageBeacon('pay_success-event');

const withFunction = (eventId: UsageEventName) => (name: string) =>
  sendUsageBeacon(eventId, { common_ext: { function: name } });

export const beaconShareCreate = (location: 'public' | 'secret', what: string) =>
  sendUsageBeacon('web-share_web-create', { common_ext: { location, function: what } });
export const beaconShareManage = withFunction('share_web-manage-clk');
export const beaconFilePreview = withFunction('file-preview-clk');
export const beaconFileManage = withFunction('file-manage-click');
export const beaconMultiselect = withFunction('file-multiselect-click');
export const beaconSearchEntrance = (location: string) =>
  sendUsageBeacon('search-entrance-click', { common_ext: { location } });
export const beaconUnzip = (location: string) =>
  sendUsageBeacon('applet-unzip-click', { common_ext: { location, function: 'success' } });
export const beaconSearchHomepageClick = withFunction('search-homepage-click');
export const beaconSearchResultClick = withFunction('search-result-click');
export const beaconCreateSuccess = withFunction('create-success-click');
export const beaconUploadResult = (isOk: boolean, kind: FileKind) =>
  withFunction(isOk ? 'upload-success-click' : 'upload-fail-click')(kind);
export const beaconDownloadResult = (isOk: boolean, category: string) =>
  withFunction(isOk ? 'down-success-click' : 'down-fail-click')(category);

type Tab = UsageEventName extends infer Name
  ? Name extends `${infer Shown}-show`
    ? Extract<Shown, `web-${string}_tab`>
    : never
  : never;

const typeTabs: Record<string, Tab> = {
  all: 'web-disk_tab',
  doc: 'web-doc_tab',
  image: 'web-photo_tab',
  video: 'web-video_tab',
  music: 'web-audio_tab',
};

const routeTabs: Record<string, Tab> = {
  '/': 'web-recent_tab',
  '/files/recent': 'web-recent_tab',
  '/album': 'web-time_tab',
  '/files/note': 'web-note_tab',
  '/files/share-dir': 'web-sharedir_tab',
  '/safe-box': 'web-safebox_tab',
  '/files/share': 'web-share_tab',
  '/files/recycle': 'web-recycle_tab',
};

export const beaconRouteTab = (path: string) => beaconTab(routeTabs[path]);
export const beaconCategoryTab = (tab: string) => beaconTab(typeTabs[tab]);

function beaconTab(tab: Tab | undefined): void {
  if (!tab) return;
  sendUsageBeacon(`${tab}-show`);
  sendUsageBeacon(`${tab}-click`);
}
