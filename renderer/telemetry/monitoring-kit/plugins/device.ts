/*
 * Puts platform, viewport and screen size on the kit once at start, then the network type, which
 * is read at once and again every ten seconds until the returned function stops the timer.
 */
import type { KitPlugin } from '../core/KitPlugin';
import { readNetworkType } from '../core/networkType';

const refreshMs = 10_000;

/**
 * The first match wins, so the order counts: an Android agent also names Linux, and an iPhone's
 * says like Mac OS X.
 */
const platforms: [RegExp, string][] = [
  [/Android *[^;]*;/, 'android'],
  [/(iPad|iPhone|iPod).* OS [\d_]+/, 'iOS'],
  [/\bWindows/, 'windows'],
  [/\b(Mac OS|OSX)/, 'macOS'],
  [/\bLinux/i, 'linux'],
];

const sizeText = (width: number, height: number) => `${Math.round(width)} * ${Math.round(height)}`;

/** On what kind of machine the page runs. */
export const device: KitPlugin = {
  name: 'device',
  start({ kit }) {
    kit.extendBean({
      platform: platforms.find(([pattern]) => pattern.test(navigator.userAgent))?.[1] ?? 'other',
      vp: sizeText(innerWidth, innerHeight),
      sr: sizeText(screen.width, screen.height),
    });
    const refresh = () => {
      const { getNetworkType = answer => answer(readNetworkType()) } = kit.config;
      kit.guard(() => getNetworkType(netType => kit.extendBean({ netType })));
    };
    refresh();
    const timer = setInterval(refresh, refreshMs);
    return () => clearInterval(timer);
  },
};
