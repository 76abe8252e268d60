import { Kit } from '../core/Kit';
import type { KitOptions } from '../core/KitConfig';
import type { KitPlugin } from '../core/KitPlugin';
import { reporting } from '../plugins/reporting';
import { usualPlugins } from '../plugins/usualPlugins';
import { oxwell } from './profile';

/** Reports to collectors that know topics. */
export class OxwellWebClient extends Kit {
  static readonly installedPlugins: KitPlugin[] = [...usualPlugins, reporting];

  constructor(options: KitOptions) {
    super(oxwell, options, OxwellWebClient.installedPlugins);
  }
}
