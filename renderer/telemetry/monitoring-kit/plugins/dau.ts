import type { KitPlugin } from '../core/KitPlugin';

/** That somebody uses the client today. */
export const dau: KitPlugin = {
  name: 'dau',
  start({ publish }) {
    publish({ msg: 'dau' });
    return undefined;
  },
};
