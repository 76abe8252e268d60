import type { Config } from '../../common/config';
import type { VdBridge } from './vdBridge';

/** What the bridge script puts into the client's own pages before their scripts run. Import this to use it. */
declare global {
  /** Absent in a page that isn't one of the application's own files. */
  var vdBridge: VdBridge;
  /** The local path of a file that was dropped or chosen in the page. */
  var vdGetPathForFile: (file: File) => string;
  /** The language of the settings when the page loaded, "zh-CN" or "en-US". */
  var vdInitialLanguage: string;
  var vdAppVersion: string;
  /** The addresses and client ids of the service that this client belongs to. */
  var vdBuild: Config;
}
