import { commonDefaults } from '../core/KitConfig';
import type { KitProfile } from '../core/KitProfile';
import { strictTiming, timingDiff } from '../core/timing';
import { mostSeenElement } from '../plugins/blankScreen/mostSeen';
import { sessionWait } from './sessionWait';
import { slowLogHold } from './slowLogHold';

/** Collectors that know topics. */
export const oxwell: KitProfile = {
  v: '2.6.18',
  name: 'oxwell',
  defaults: {
    ...commonDefaults,
    sendPvImmediately: true,
    plugin: {
      pv: true,
      aid: true,
      error: true,
      device: true,
      close: true,
      pagePerformance: true,
      webVitals: true,
      custom: true,
      spa: false,
      api: false,
      assetSpeed: false,
      session: false,
      websocket: false,
      blankScreen: false,
    },
  },
  target: ({ id }) => ({ topic: id }),
  reportAddress: ({ hostUrl }) => hostUrl.url ?? '',
  timeUnit: 1,
  unsampled: [],
  deviceKey: 'OXWELL_ID',
  givenDevice: ({ plugin }) => (plugin.aid === true ? undefined : plugin.aid),
  additions: () => ({}),
  customRecord: given => given,
  logLevel: env => (env === 'production' ? 0 : 3),
  logLine: (level, text) => `Oxwell-[${level}] ${text}`,
  processType: 'vdBridge' in globalThis ? 'renderer' : undefined,
  namesFailedFiles: false,
  leavesFilmsAlone: true,
  tellsFailedStarts: false,
  tracesRoutes: false,
  showsLogTo: 'whitelisted',
  extras: new Set([
    'requestBy',
    'isHttps',
    'urlQuery',
    'transferSize',
    'assetResponseStatus',
    'errorType',
    'isFirstScreenDetails',
    'isSlowApi',
    'isSlowResource',
    'INPTarget',
  ]),
  session: {
    sources: ['generator', 'query', 'cookies', 'storage', 'server'],
    openingDelay: 0,
    tellsActionStart: true,
    restartsActions: false,
  },
  performance: {
    phase: timingDiff,
    bound: (value, most) => (value >= 0 ? Math.min(value, most) : -1),
    tellsFirstPaint: true,
  },
  blankScreen: {
    mostSeen: mostSeenElement,
    linkTo(errors) {
      const last = errors.at(-1);
      if (!last) return {};
      const {
        oxwellv2_goto: linkLogId,
        type: linkLogType,
        level: linkLogLevel,
        errorMsg: linkErrorMsg,
      } = last;
      return { linkLogId, linkLogType, linkLogLevel, linkErrorMsg };
    },
    marksPages: true,
  },
  missing: -1,
  timing: strictTiming,
  rateNotes: 1 / 1000,
  gates: [sessionWait, slowLogHold],
};
