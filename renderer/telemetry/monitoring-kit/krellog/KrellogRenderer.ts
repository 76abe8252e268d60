import type {} from '../../../../bridge/page/globals';
import type { PageCollectorKind } from '../../../../common/config';
import { Kit } from '../core/Kit';
import type { KitOptions } from '../core/KitConfig';
import type { KitPlugin } from '../core/KitPlugin';
import { aid } from '../plugins/aid';
import { api } from '../plugins/api';
import { assetSpeed } from '../plugins/assetSpeed';
import { blankScreen } from '../plugins/blankScreen';
import { close } from '../plugins/close';
import { dau } from '../plugins/dau';
import { device } from '../plugins/device';
import { error } from '../plugins/error';
import { pagePerformance } from '../plugins/pagePerformance';
import { pv } from '../plugins/pv';
import { session } from '../plugins/session';
import { spa } from '../plugins/spa';
import { websocket } from '../plugins/websocket';
import { webVitals } from '../plugins/webVitals';
import { krellog } from './profile';

/** Reports to collectors that know products. */
export class KrellogRenderer extends Kit {
  static readonly installedPlugins: KitPlugin[] = [
    session,
    aid,
    pv,
    error,
    api,
    assetSpeed,
    pagePerformance,
    webVitals,
    device,
    spa,
    close,
    blankScreen,
    websocket,
    dau,
  ];

  constructor({ krellogType = 'oa', ...options }: KitOptions & { krellogType?: PageCollectorKind }) {
    const hostUrl = options.hostUrl ?? globalThis.vdBuild.pageCollectors[krellogType];
    super(krellog, { ...options, hostUrl }, KrellogRenderer.installedPlugins);
    // Whether a click is watched depends on the rates.
    void this.sampling.ask();
  }
}
