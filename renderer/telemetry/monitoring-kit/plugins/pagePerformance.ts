/*
 * Publishes one record of the loading phases once the first screen is known, and one for each long
 * task if the option asks for it. The first record is built at the first finish and kept in the
 * module, so other instances publish the same figures, while each still sets firstScreenAt and
 * isSlowFirstScreen on its own kit. The returned function runs whatever was put on the list of
 * stops.
 */
import type { Fields } from '../../../../common/isRecord';
import { isSlow } from '../core/KitConfig';
import type { KitPlugin, PluginContext } from '../core/KitPlugin';
import { measureFirstScreen } from './pagePerformance/measureFirstScreen';

/** One for the page: an instance that starts later tells it again. */
let measured: Fields | undefined;

/** How long the phases of loading took, and when the first screen stood. */
export const pagePerformance: KitPlugin = {
  name: 'pagePerformance',
  start(context) {
    const { kit, option, publish } = context;
    const finish = (firstScreen: number) => {
      measured ??= recordOf(context, firstScreen);
      kit.firstScreenAt = performance.now();
      kit.isSlowFirstScreen = isSlow(
        kit.config,
        'slowFirstScreenThreshold',
        Number(measured.firstScreenTiming),
      );
      publish(measured);
    };
    const stops: (() => void)[] = [];
    // The 0 goes unused: measured is already set, so finish builds no record from it.
    if (measured) finish(0);
    else stops.push(measureFirstScreen(time => void kit.guard(() => finish(time))));
    if (option.longtask) {
      const tasks = new PerformanceObserver(list => {
        for (const { name, duration, startTime } of list.getEntries()) {
          // startTime counts from the time origin of the page, so the sum is a clock time:
          // 1700000000000 + 250.7 becomes 1700000000250.
          const timestamp = Math.floor(performance.timeOrigin + startTime);
          publish({
            msg: 'longtask',
            type: 'page_performance',
            level: 'longtask',
            name,
            duration,
            timestamp,
          });
        }
      });
      tasks.observe({ type: 'longtask', buffered: true });
      stops.push(() => tasks.disconnect());
    }
    return () => {
      for (const stop of stops) stop();
    };
  },
};

function recordOf({ kit, option }: PluginContext, firstScreen: number): Fields {
  const { phase, bound, tellsFirstPaint } = kit.profile.performance;
  const { timing } = performance;
  const fallback = 1070;
  // Over plain HTTP secureConnectionStart is 0, and the && in the ssl pair makes its end 0 as
  // well; otherwise the pair would run from 0 to a clock time.
  const phases: Record<string, [start: number, end: number, fallback?: number]> = {
    dnsLookup: [timing.domainLookupStart, timing.domainLookupEnd],
    tcp: [timing.connectStart, timing.connectEnd],
    ssl: [timing.secureConnectionStart, timing.secureConnectionStart && timing.requestStart],
    ttfb: [timing.requestStart, timing.responseStart],
    contentDownload: [timing.responseStart, timing.responseEnd],
    domParse: [timing.domLoading, timing.domInteractive, fallback],
    resourceDownload: [timing.domInteractive, timing.loadEventStart, fallback],
  };
  const most = 15_000;
  const fields: Fields = Object.fromEntries(
    Object.entries(phases).map(([name, [start, end, other]]) => [
      name,
      bound(phase(start, end), most, other),
    ]),
  );
  fields.firstScreenTiming = bound(Math.floor(firstScreen), most, most);
  if (tellsFirstPaint) {
    // Without a first-paint entry this is -1, which makes the reported pair of times -1 and -1
    // too.
    const paint = Math.floor(performance.getEntriesByName('first-paint')[0]?.startTime ?? -1);
    const { timeOrigin: origin } = performance;
    fields.fp = bound(paint, most);
    if (option.reportTimestamp) {
      const span = (startTime: number, endTime: number) => ({ startTime, endTime });
      for (const [name, [start, end]] of Object.entries(phases)) {
        fields[`${name}Timestamp`] = name === 'ssl' && !start ? span(-1, -1) : span(start, end);
      }
      fields.firstScreenTimingTimestamp =
        firstScreen >= 0 ? span(origin, origin + firstScreen) : span(-1, -1);
      fields.fpTimestamp = paint > 0 ? span(origin, origin + paint) : span(-1, -1);
    }
  }
  // These come last, so an extra value replaces a phase of the same name.
  for (const [name, value] of Object.entries(kit.config.extraPerformanceData ?? {}))
    fields[name] = bound(value, 10_000);
  return { msg: 'page_performance', type: 'page_performance', ...fields };
}
