import type { AppStore } from '../foundation/store/appState';
import type { FileKind } from './classifyFileKind';

interface BeaconFields {
  common_ext?: Record<string, unknown>;
  event_ext?: Record<string, unknown>;
}

/** Tells the collector of one event. Nothing is collected yet. */
export function sendUsageBeacon(_eventId: string, _fields?: BeaconFields): void {}

/** Whose account and kind of sign-in the events name. */
export function setBeaconStore(_store: AppStore): void {}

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

const withFunction = (eventId: string) => (name: string) =>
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

const typeTabs: Record<string, string> = {
  all: 'web-disk_tab',
  doc: 'web-doc_tab',
  image: 'web-photo_tab',
  video: 'web-video_tab',
  music: 'web-audio_tab',
};

const routeTabs: Record<string, string> = {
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

function beaconTab(tab: string | undefined): void {
  if (!tab) return;
  sendUsageBeacon(`${tab}-show`);
  sendUsageBeacon(`${tab}-click`);
}
