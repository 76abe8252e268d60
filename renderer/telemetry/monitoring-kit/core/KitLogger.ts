import type { EventBus } from './EventBus';
import type { KitConfig } from './KitConfig';
import type { KitProfile } from './KitProfile';
import type { Sampling } from './Sampling';
import { stringifyError } from './texts';

const levels = { error: 0, warn: 1, info: 2, debug: 3 };
type Level = keyof typeof levels;
const mostWaiting = 100;

interface KitLoggerNeeds {
  profile: Pick<KitProfile, 'showsLogTo' | 'logLevel' | 'logLine'>;
  events: EventBus;
  config(): KitConfig;
  sampling(): Pick<Sampling, 'isWhiteList' | 'isKnown'>;
}

/** What the kit says of itself, in the page's console. A line is only made when somebody sees it. */
export class KitLogger {
  private waiting: [Level, unknown[]][] = [];

  constructor(private readonly needs: KitLoggerNeeds) {
    needs.events.on('sampleChange', () => {
      for (const [level, parts] of this.waiting.splice(0)) this.show(level, parts);
    });
  }

  error = (...parts: unknown[]): void => this.write('error', parts);
  warn = (...parts: unknown[]): void => this.write('warn', parts);
  info = (...parts: unknown[]): void => this.write('info', parts);
  debug = (...parts: unknown[]): void => this.write('debug', parts);

  private write(level: Level, parts: unknown[]): void {
    try {
      this.needs.config().logHandler?.(levels[level], this.lineOf(level, parts));
    } catch {
      // There is nobody else to tell.
    }
    this.show(level, parts);
  }

  private show(level: Level, parts: unknown[]): void {
    const { profile, config } = this.needs;
    const { isWhiteList, isKnown } = this.needs.sampling();
    const isForAll = profile.showsLogTo === 'all' && levels[level] <= profile.logLevel(config().env);
    if (isForAll || isWhiteList) console[level](this.lineOf(level, parts));
    else if (!isKnown && this.waiting.length < mostWaiting) this.waiting.push([level, parts]);
  }

  private lineOf(level: Level, parts: unknown[]): string {
    return this.needs.profile.logLine(level.toUpperCase(), parts.map(stringifyError).join(' '));
  }
}
