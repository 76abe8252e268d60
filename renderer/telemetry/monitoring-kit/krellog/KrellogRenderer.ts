import type {} from '../../../../bridge/page/globals';
import type { PageCollectorKind } from '../../../../common/config';
import { Kit } from '../core/Kit';
import type { KitOptions } from '../core/KitConfig';
import type { KitPlugin } from '../core/KitPlugin';
import { dau } from '../plugins/dau';
import { usualPlugins } from '../plugins/usualPlugins';
import { krellog } from './profile';

/** Reports to collectors that know products. */
export class KrellogRenderer extends Kit {
  static readonly version = krellog.v;
  static readonly instances: KrellogRenderer[] = [];
  static readonly installedPlugins = new Set<KitPlugin>([...usualPlugins, dau]);

  static use(plugin: KitPlugin): void {
    KrellogRenderer.installedPlugins.add(plugin);
  }

  static unuse(plugin: KitPlugin): void {
    KrellogRenderer.installedPlugins.delete(plugin);
  }

  constructor({ krellogType = 'oa', ...options }: KitOptions & { krellogType?: PageCollectorKind }) {
    const hostUrl = options.hostUrl ?? globalThis.vdBuild.pageCollectors[krellogType];
    super(krellog, { ...options, hostUrl }, KrellogRenderer);
    // Whether a click is watched depends on the rates.
    void this.sampling.ask();
  }
}
