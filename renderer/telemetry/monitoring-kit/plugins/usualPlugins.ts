import type { KitPlugin } from '../core/KitPlugin';
import { aid } from './aid';
import { api } from './api';
import { assetSpeed } from './assetSpeed';
import { blankScreen } from './blankScreen';
import { close } from './close';
import { device } from './device';
import { error } from './error';
import { pagePerformance } from './pagePerformance';
import { pv } from './pv';
import { session } from './session';
import { spa } from './spa';
import { websocket } from './websocket';
import { webVitals } from './webVitals';

/** Of either kind of collector. */
export const usualPlugins: KitPlugin[] = [
  session,
  aid,
  pv,
  error,
  api,
  assetSpeed,
  pagePerformance,
  webVitals,
  device,
  spa,
  close,
  blankScreen,
  websocket,
];
