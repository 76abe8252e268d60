import type {} from '../../bridge/page/globals';
import { cleanPageRecord } from './cleanPageRecord';
import { KrellogRenderer } from './monitoring-kit';

let monitor: KrellogRenderer | undefined;

/** Watches the page's failures and speed. */
export function initPageMonitor({ appVersion, isDev }: { appVersion: string; isDev: boolean }): void {
  const { crashReportAddress: url, crashReportProduct: id, crashReportAppKey: appKey } = globalThis.vdBuild;
  if (monitor || !url) return;
  const pagesFolder = new URL('.', location.href).href;
  try {
    monitor = new KrellogRenderer({
      id,
      appKey,
      hostUrl: { url },
      uid: '',
      aid: '',
      krellogType: 'oa',
      env: isDev ? 'debug' : 'production',
      extField: { appVersion, process: 'renderer' },
      onBeforeSend: records => records.map(record => cleanPageRecord(record, pagesFolder)),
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
export const setPageMonitorUid = (uid: string): void => monitor?.setConfig({ uid });
