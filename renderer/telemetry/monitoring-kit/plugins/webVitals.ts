import type { KitPlugin } from '../core/KitPlugin';
import { pick } from '../records';
import { Interactions } from './webVitals/Interactions';
import { LayoutShifts } from './webVitals/LayoutShifts';
import { watchPaints } from './webVitals/watchPaints';

const pauseMs = 100;

/** How fast the page showed something, how much it jumped, and how long a click waited. Told when the page is hidden. */
export const webVitals: KitPlugin = {
  name: 'webVitals',
  start({ kit, publish, listen }) {
    const painted = { FCP: -1, LCP: -1 };
    const shifts = new LayoutShifts();
    const interactions = new Interactions();
    const stopPaints = watchPaints((paint, ms) => {
      painted[paint] = ms;
    });

    let toldAt = Number.NEGATIVE_INFINITY;
    const tell = () => {
      if (performance.now() - toldAt < pauseMs) return;
      const { missing, extras } = kit.profile;
      const { duration: INP = missing, target: INPTarget = '' } = interactions.value ?? {};
      const vitals = { ...painted, CLS: shifts.value || missing, INP };
      if (Object.values(vitals).every(value => value <= 0)) return;
      toldAt = performance.now();
      publish({ msg: 'web_vitals', type: 'web_vitals', ...vitals, ...pick({ INPTarget }, extras) });
      Object.assign(painted, { FCP: -1, LCP: -1 });
      shifts.clear();
      interactions.clear();
    };
    listen(document, 'visibilitychange', () => {
      if (document.visibilityState === 'hidden') tell();
    });
    // The page is a frame: when it is removed, what waits for a promise after `pagehide` never runs.
    for (const type of ['beforeunload', 'pagehide']) listen(window, type, tell);
    return () => {
      stopPaints();
      shifts.stop();
      interactions.stop();
    };
  },
};
