import { onFCP, onLCP } from 'web-vitals';
import type { KitPlugin } from '../core/KitPlugin';
import { Interactions } from './webVitals/Interactions';
import { LayoutShifts } from './webVitals/LayoutShifts';

const pauseMs = 100;

/** How fast the page showed something, how much it jumped, and how long a click waited. Told when the page is hidden. */
export const webVitals: KitPlugin = {
  name: 'webVitals',
  start({ kit, publish }) {
    const painted = { FCP: -1, LCP: -1 };
    const shifts = new LayoutShifts();
    const interactions = new Interactions();
    const keep = ({ name, value }: { name: string; value: number }) => {
      if (value > 0 && value < Number.MAX_SAFE_INTEGER) painted[name as keyof typeof painted] = value;
    };
    // Without it, the largest paint is only known after the page has gone.
    onFCP(keep, { reportAllChanges: true });
    onLCP(keep, { reportAllChanges: true });

    let toldAt = Number.NEGATIVE_INFINITY;
    const tell = () => {
      if (performance.now() - toldAt < pauseMs) return;
      const vitals = { ...painted, CLS: shifts.value, INP: interactions.value };
      if (Object.values(vitals).every(value => value <= 0)) return;
      toldAt = performance.now();
      publish({ msg: 'web_vitals', type: 'web_vitals', ...vitals });
      Object.assign(painted, { FCP: -1, LCP: -1 });
      shifts.clear();
      interactions.clear();
    };
    const leaving = new AbortController();
    const listening = { capture: true, signal: leaving.signal };
    const hidden = () => {
      if (document.visibilityState === 'hidden') kit.guard(tell);
    };
    document.addEventListener('visibilitychange', hidden, listening);
    // The page is a frame: when it is removed, what waits for a promise after `pagehide` never runs.
    for (const type of ['beforeunload', 'pagehide'])
      window.addEventListener(type, () => kit.guard(tell), listening);
    return () => {
      leaving.abort();
      shifts.stop();
      interactions.stop();
    };
  },
};
