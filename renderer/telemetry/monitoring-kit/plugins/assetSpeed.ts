import { isPlainRecord } from '../../../../common/isRecord';
import { isSecure, queryOf, withoutQuery } from '../core/addresses';
import { isSlow } from '../core/KitConfig';
import type { KitPlugin } from '../core/KitPlugin';
import { noTiming } from '../core/timing';
import { pick } from '../records';

const reported = new Set(['img', 'css', 'script', 'link', 'audio', 'video']);
const typesByInitiator: Record<string, string> = { script: 'js', link: 'css' };

/** Files that the page loads from the web: pictures above all. */
export const assetSpeed: KitPlugin = {
  name: 'assetSpeed',
  isLimited: true,
  start({ kit, option, publish, listen }) {
    const { api } = kit.config.plugin;
    const { resourceTypeHandler } = isPlainRecord(api) ? api : {};
    const typeOf = (address: string, initiator?: string): unknown => {
      const handled = typeof resourceTypeHandler === 'function' && resourceTypeHandler(address);
      const [, ending] = /\.(js|css)(\?|$)/.exec(address) ?? [];
      return handled || ending || (initiator && (typesByInitiator[initiator] ?? initiator)) || 'static';
    };
    const shown = (address: string) => {
      const given = typeof option.urlHandler === 'function' && option.urlHandler(address);
      return withoutQuery(typeof given === 'string' ? given : address);
    };
    const publishLoaded = (entry: PerformanceResourceTiming) => {
      const { name, initiatorType, nextHopProtocol, transferSize, responseStatus } = entry;
      const extras = {
        assetResponseStatus: responseStatus,
        isFirstScreenDetails: kit.config.forceReportSlowLog && !kit.isFirstScreenReady ? true : undefined,
        isSlowResource: isSlow(kit.config, 'slowResourceThreshold', entry.duration) ? true : undefined,
      };
      publish({
        msg: 'asset_speed',
        type: 'assets_speed',
        url: shown(name),
        status: 200,
        method: 'get',
        assetType: typeOf(name, initiatorType),
        isHttps: isSecure(name),
        urlQuery: queryOf(name),
        nextHopProtocol,
        transferSize: transferSize || -1,
        ...kit.profile.timing(entry),
        ...pick(extras, kit.profile.extras),
      });
    };
    const loads = new PerformanceObserver(list => {
      for (const entry of list.getEntries() as PerformanceResourceTiming[]) {
        if (reported.has(entry.initiatorType) && !kit.ignores(entry.name))
          kit.guard(() => publishLoaded(entry));
      }
    });
    loads.observe({ type: 'resource', buffered: true });

    listen(document, 'error', ({ target, type }) => {
      const { src, href } = (target ?? {}) as Record<string, unknown>;
      const address = src || href;
      if (typeof address !== 'string' || kit.ignores(address) || location.href.includes(address)) return;
      const [entry] = performance.getEntriesByName(address, 'resource') as PerformanceResourceTiming[];
      publish({
        msg: 'static_fail',
        type: 'assets_speed',
        level: 'error',
        status: 400,
        method: 'get',
        errorMsg: `load ${withoutQuery(address)} fail`,
        url: shown(address),
        assetType: typeOf(address, entry?.initiatorType),
        isHttps: isSecure(address),
        urlQuery: queryOf(address),
        nextHopProtocol: '',
        ...noTiming,
        duration: entry ? kit.profile.timing(entry).duration : kit.profile.missing,
        ...pick({ assetResponseStatus: entry?.responseStatus, errorType: type }, kit.profile.extras),
      });
    });
    // Else later requests have no times.
    listen(performance, 'resourcetimingbufferfull', () => performance.clearResourceTimings());
    return () => loads.disconnect();
  },
};
