import type { PlatformAdapter } from './PlatformAdapter';
import { getPlatform } from './registry';

/** The page's adapter, the same for as long as the page lives. */
export const usePlatform = (): PlatformAdapter => getPlatform();
