import type {} from '../../bridge/page/globals';
import { collectorsOf } from '../../common/telemetry/collectorsOf';
import { cleanPageRecords } from './cleanPageRecord';
import { KrellogRenderer } from './monitoring-kit';
import { sendByHost } from './sendByHost';

/** Where the page asks the host. */
const hostAddress = 'https://host.invalid/';

let monitor: KrellogRenderer | undefined;
let about: { appVersion: string; isDev: boolean } | undefined;
let uid = '';

/** Watches the page's failures and speed. */
export function initPageMonitor(given: NonNullable<typeof about>): void {
  about = given;
  connectPageMonitor();
}

/** Also replaces a monitor that has given up, once there is a collector again. */
export function connectPageMonitor(): void {
  const build = globalThis.vdBuild;
  if (!about || monitor || !build.crashReportAddress) return;
  const { crashReportProduct: id, crashReportAppKey: appKey, beaconHost } = build;
  const { appVersion, isDev } = about;
  const pagesFolder = new URL('.', location.href).href;
  try {
    monitor = new KrellogRenderer({
      id,
      appKey,
      uid,
      ignoredAddresses: [
        hostAddress,
        beaconHost,
        ...collectorsOf(build).map(address => new URL(address).host),
      ],
      aid: '',
      krellogType: 'oa',
      env: isDev ? 'debug' : 'production',
      extField: { appVersion, process: 'renderer' },
      onBeforeSend: records => cleanPageRecords(records, pagesFolder),
      onBeaconRefused: sendByHost,
      onDestroyed() {
        monitor = undefined;
      },
      plugin: {
        ...{
          spa: true,
          error: true,
          assetSpeed: true,
          pagePerformance: true,
          webVitals: true,
          session: true,
        },
        api: {
          apiDetail: true,
          // Only what fails on its way is a failure.
          retCodeHandler: () => ({ isErr: false, code: '0' }),
          // Texts that are looked at come this way, too.
          reqParamHandler: () => '',
          resBodyHandler: () => '',
        },
      },
    });
    Object.assign(globalThis, { Oxwell: monitor });
  } catch (error) {
    console.error('[monitor] 渲染进程 Oxwell 初始化失败:', error);
  }
}

/** Whose page it is; empty for nobody's. */
export function setPageMonitorUid(current: string): void {
  uid = current;
  connectPageMonitor();
  monitor?.setConfig({ uid });
}
