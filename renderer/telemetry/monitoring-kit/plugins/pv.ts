import type { KitPlugin } from '../core/KitPlugin';

/** That the page was opened. Where routes are watched, that tells it. */
export const pv: KitPlugin = {
  name: 'pv',
  start({ kit, publish }) {
    if (kit.optionOf('spa')) return undefined;
    const record = { msg: 'pv', type: 'pv' };
    if (kit.config.sendPvImmediately) kit.sendLogsImmediately([{ ...record, level: 'info', plugin: 'pv' }]);
    else publish(record);
    return undefined;
  },
};
