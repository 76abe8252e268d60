import type { Fields } from '../../../../common/isRecord';
import type { ReportRecord } from '../../../../common/telemetry/reportBody';
import type { KitPlugin, PluginContext } from '../core/KitPlugin';
import { selectorName } from '../core/texts';
import { deepMerge } from '../records';
import { elementsAt, samplePoints } from './blankScreen/samplePoints';

const defaults = {
  containers: ['body', 'html', '#app', '#root'],
  ignoreContainers: [] as string[],
  detectStartPosition: { x: 0, y: 0 },
  emptyElementsPercent: 70,
  sameElementsPercent: 70,
  debounceDuration: 1500,
  everySideSampleNumber: 9,
  disableSameElementsCheck: false,
  ignoreElesWhenDomChange: [] as string[],
  reDetectInterval: 1500,
  samePointDepth: 5,
};
export type BlankScreenOptions = typeof defaults;

/** A page that shows nothing, or one thing alone, at two looks. */
export const blankScreen: KitPlugin = {
  name: 'blankScreen',
  start: context => new BlankScreen(context).start(),
};

class BlankScreen {
  private readonly options: BlankScreenOptions;
  private errors: ReportRecord[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  /** It has been blank once, and is looked at again. */
  private awaited?: Fields;
  private reportedPage?: unknown;

  constructor(private readonly context: PluginContext) {
    this.options = deepMerge(defaults, context.option);
  }

  start(): () => void {
    const stopHearing = this.context.kit.events.on('errorOccurred', records => {
      const others = records.filter(({ level }) => level !== 'blank_screen');
      this.errors = [...this.errors, ...others].slice(-3);
      if (others.length) this.schedule();
    });
    const changes = new MutationObserver(list => {
      const [only] = list.length === 1 ? list : [];
      const name = only?.target instanceof Element ? selectorName(only.target) : '';
      if (!name || !this.options.ignoreElesWhenDomChange.includes(name)) this.schedule();
    });
    changes.observe(document.documentElement, { childList: true, subtree: true });
    return () => {
      stopHearing();
      changes.disconnect();
      clearTimeout(this.timer);
    };
  }

  private schedule(): void {
    if (!this.awaited && document.visibilityState === 'visible')
      this.lookAfter(this.options.debounceDuration);
  }

  private lookAfter(ms: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(
      () => requestIdleCallback(() => void this.context.kit.guard(() => this.look())),
      ms,
    );
  }

  private look(): void {
    const { kit, publish } = this.context;
    const { options } = this;
    const startedAt = performance.now();
    const stacks = samplePoints(options.everySideSampleNumber, options.detectStartPosition).map(point =>
      elementsAt(...point),
    );
    const limitOf = (percent: number) => Math.floor((stacks.length * percent) / 100);
    const whitePointCount = stacks.filter(([top]) => this.isEmpty(selectorName(top))).length;
    const same = options.disableSameElementsCheck
      ? undefined
      : kit.profile.blankScreen.mostSeen(stacks, options);
    const isSame = same !== undefined && same.count >= limitOf(options.sameElementsPercent);
    // A window without a size has no points.
    if (!stacks.length || (whitePointCount < limitOf(options.emptyElementsPercent) && !isSame)) {
      this.awaited = undefined;
      return;
    }
    if (!this.awaited) {
      const triggerTime = Math.max(
        kit.profile.missing,
        Date.now() - kit.timeOrigin - options.debounceDuration,
      );
      this.awaited = { triggerTime, whitePointCount, ...(isSame && same.fields) };
      this.lookAfter(options.reDetectInterval);
      return;
    }
    const { from } = kit.snapshootInfo;
    const about = { msg: 'blank_screen', level: 'blank_screen', type: 'normal' };
    if (kit.profile.blankScreen.marksPages && from !== this.reportedPage)
      publish({ level: 'blank_screen', type: 'pv' });
    this.reportedPage = from;
    publish({ ...about, ...this.awaited, ...kit.profile.blankScreen.linkTo(this.errors) });
    this.awaited = undefined;
    const { errorTopic } = kit.config;
    if (kit.profile.blankScreen.marksPages && errorTopic) {
      const duration = performance.now() - startedAt;
      void kit.setTempConfig({ id: errorTopic }, () => kit.reportTime('白屏检测总耗时', duration));
    }
  }

  private isEmpty(name: string): boolean {
    const { containers, ignoreContainers } = this.options;
    const holds = (parts: readonly string[]) => parts.some(part => name.includes(part));
    return holds(containers) && !holds(ignoreContainers);
  }
}
