import { commonDefaults } from '../core/KitConfig';
import type { KitProfile } from '../core/KitProfile';
import { plainTiming } from '../core/timing';
import { mostSeenChain } from '../plugins/blankScreen/mostSeen';
import { given } from '../records';

/** Fields that stand in every record by hand; the caller's own go into a record beside them. */
const ownFields = new Set([
  'msg',
  'name',
  'duration',
  'level',
  'type',
  'plugin',
  'errorMsg',
  'isWhiteListDyeLog',
]);

/** Collectors that know products. */
export const krellog: KitProfile = {
  v: '1.1.2',
  name: 'krellog',
  defaults: {
    ...commonDefaults,
    sample: { speed: 1, api: 0.1, assetSpeed: 0.1, session: 0.1 },
    plugin: {
      pv: true,
      aid: true,
      error: true,
      device: true,
      custom: true,
      dau: true,
      close: false,
      pagePerformance: false,
      webVitals: false,
      spa: false,
      api: false,
      assetSpeed: false,
      session: false,
      websocket: false,
      blankScreen: false,
    },
  },
  target: ({ id, appKey = '' }) => ({ productId: id, appKey }),
  reportAddress: ({ hostUrl, id }) => `${hostUrl.url}?productId=${encodeURIComponent(id)}`,
  timeUnit: 1000,
  unsampled: ['dau'],
  deviceKey: 'KRELLOG_ID',
  givenDevice: ({ aid }) => aid,
  additions: ({ ext1, ext2, ext3 }) => given({ ext1, ext2, ext3 }),
  customRecord(fields) {
    const entries = Object.entries(fields).filter(([, value]) => value !== undefined);
    const own = entries.filter(([name]) => ownFields.has(name));
    const others = entries.filter(([name]) => !ownFields.has(name) && name !== 'timestamp');
    return {
      ...Object.fromEntries(own),
      ...(others.length > 0 && { customKey: Object.fromEntries(others) }),
    };
  },
  logLevel: env => (env === 'debug' ? 3 : env === 'development' ? 2 : 0),
  logLine: (level, text) => `[${new Date().toLocaleString()}] [Krellog] [${level}] ${text}`,
  namesFailedFiles: true,
  leavesFilmsAlone: false,
  tellsFailedStarts: true,
  tracesRoutes: true,
  showsLogTo: 'all',
  extras: new Set(),
  session: {
    sources: ['server', 'query', 'cookies', 'storage', 'page'],
    openingDelay: 100,
    tellsActionStart: false,
    restartsActions: true,
  },
  performance: {
    phase: (start, end) => end - start,
    bound: (value, most, fallback = 0) => (value >= 0 && value <= most ? value : fallback),
    tellsFirstPaint: false,
  },
  blankScreen: {
    mostSeen: mostSeenChain,
    linkTo(errors) {
      const recent = errors.filter(({ timestamp }) => Date.now() - timestamp < 30_000);
      if (!recent.length) return {};
      return {
        linkErrorMsg: recent.map(({ errorMsg }) => errorMsg),
        linkLogMsg: recent.map(({ msg }) => msg),
      };
    },
    marksPages: false,
  },
  missing: 0,
  timing: plainTiming,
  rateNotes: 0,
  gates: [],
};
