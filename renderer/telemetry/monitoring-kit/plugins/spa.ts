import { isPlainRecord } from '../../../../common/isRecord';
import { generateTraceId } from '../core/identifiers';
import type { KitPlugin } from '../core/KitPlugin';
import { watchRoutes } from '../hooks/routeHook';

/** Each route that the page shows. */
export const spa: KitPlugin = {
  name: 'spa',
  start({ kit, option, publish }) {
    const { onRouterChange } = option;
    let shown = '';
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = () => {
      const key = location.pathname + location.hash;
      if (key === shown) return;
      shown = key;
      const more = typeof onRouterChange === 'function' ? kit.guard(() => onRouterChange()) : undefined;
      kit.updateSnapshootInfo({ from: kit.getCurrentPageUrl(), ...(isPlainRecord(more) && more) });
      if (kit.profile.tracesRoutes) kit.extend({ trace: generateTraceId() });
      kit.timeOrigin = Date.now();
      const record = { msg: 'spa', type: 'pv' };
      if (kit.config.sendPvImmediately)
        kit.sendLogsImmediately([{ ...record, level: 'info', plugin: 'spa' }]);
      else publish(record);
    };
    const look = () => {
      clearTimeout(timer);
      timer = setTimeout(show);
    };
    look();
    const stop = watchRoutes(look);
    return () => {
      clearTimeout(timer);
      stop();
    };
  },
};
