import { Kit } from '../core/Kit';
import type { KitOptions } from '../core/KitConfig';
import type { KitPlugin } from '../core/KitPlugin';
import { reporting } from '../plugins/reporting';
import { usualPlugins } from '../plugins/usualPlugins';
import { oxwell } from './profile';

/** Reports to collectors that know topics. */
export class OxwellWebClient extends Kit {
  static readonly version = oxwell.v;
  static readonly instances: OxwellWebClient[] = [];
  static readonly installedPlugins = new Set<KitPlugin>([...usualPlugins, reporting]);

  static use(plugin: KitPlugin): void {
    OxwellWebClient.installedPlugins.add(plugin);
  }

  static unuse(plugin: KitPlugin): void {
    OxwellWebClient.installedPlugins.delete(plugin);
  }

  constructor(options: KitOptions) {
    super(oxwell, options, OxwellWebClient);
  }
}
