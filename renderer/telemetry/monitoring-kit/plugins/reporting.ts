/*
 * Publishes the reports that the browser hands to a ReportingObserver, including those buffered
 * before the start. If the page has a global crashReport, that also gets the kit's identity and
 * snapshot as flat text fields, filled in once after initialize has settled and not updated here
 * later.
 */
import { type Fields, isPlainRecord } from '../../../../common/isRecord';
import type { Kit } from '../core/Kit';
import type { KitPlugin } from '../core/KitPlugin';

interface CrashReporter {
  initialize(size: number): unknown;
  set(key: string, text: string): void;
}

const fieldSize = 1024;
const deepest = 5;

/** What the browser itself reports about the page. A reporter of crashes learns where the page was. */
export const reporting: KitPlugin = {
  name: 'reporting',
  start({ kit, publish }) {
    const { crashReport } = globalThis as { crashReport?: CrashReporter };
    if (crashReport) void tellCrashReporter(crashReport, kit).catch(() => {});
    const observer = new ReportingObserver(
      reports => {
        for (const { type = 'unknown', url = '', body } of reports) {
          const about = { reportType: type, url, userAgent: navigator.userAgent, body };
          publish({ msg: `reporting_observer_${type}`, level: 'warning', type: 'reporting', ...about });
        }
      },
      { buffered: true },
    );
    observer.observe();
    return () => observer.disconnect();
  },
};

async function tellCrashReporter(reporter: CrashReporter, kit: Kit): Promise<void> {
  try {
    await reporter.initialize(fieldSize);
  } catch {
    // It may take the fields all the same.
  }
  const { env, id, uid, version = kit.profile.v } = kit.config;
  const fields = { plugin: 'crash', env, topic: id, uid, version, ...flat(kit.snapshootInfo) };
  // Empty values such as undefined and 0 are left out, and each field has a guard of its own.
  for (const [key, value] of Object.entries(fields))
    kit.guard(() => value && reporter.set(key, String(value)));
}

/**
 * Nested keys are joined by dots: a view with an id inside gives view.id. A key has at most five
 * parts; a record still nested there stays a single value.
 */
function flat(record: Fields, before = '', depth = deepest): Fields {
  return Object.fromEntries(
    Object.entries(record).flatMap(([key, value]) =>
      isPlainRecord(value) && depth > 1
        ? Object.entries(flat(value, `${before}${key}.`, depth - 1))
        : [[`${before}${key}`, value]],
    ),
  );
}
