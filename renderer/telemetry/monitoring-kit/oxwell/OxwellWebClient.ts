import { Kit } from '../core/Kit';
import type { KitOptions } from '../core/KitConfig';
import type { KitPlugin } from '../core/KitPlugin';
import { aid } from '../plugins/aid';
import { api } from '../plugins/api';
import { assetSpeed } from '../plugins/assetSpeed';
import { blankScreen } from '../plugins/blankScreen';
import { close } from '../plugins/close';
import { device } from '../plugins/device';
import { error } from '../plugins/error';
import { pagePerformance } from '../plugins/pagePerformance';
import { pv } from '../plugins/pv';
import { reporting } from '../plugins/reporting';
import { session } from '../plugins/session';
import { spa } from '../plugins/spa';
import { websocket } from '../plugins/websocket';
import { webVitals } from '../plugins/webVitals';
import { oxwell } from './profile';

/** Reports to collectors that know topics. */
export class OxwellWebClient extends Kit {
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
    reporting,
  ];

  constructor(options: KitOptions) {
    super(oxwell, options, OxwellWebClient.installedPlugins);
  }
}
