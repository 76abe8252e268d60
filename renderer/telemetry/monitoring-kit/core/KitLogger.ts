import type { Kit } from './Kit';
import { stringifyError } from './texts';

const levels = { error: 0, warn: 1, info: 2, debug: 3 };
type Level = keyof typeof levels;
const mostWaiting = 100;

/** What the kit says of itself, in the page's console. A line is only made when somebody sees it. */
export class KitLogger {
  private waiting: [Level, unknown[]][] = [];

  constructor(private readonly kit: Kit) {
    kit.events.on('sampleChange', () => {
      for (const [level, parts] of this.waiting.splice(0)) this.show(level, parts);
    });
  }

  error = (...parts: unknown[]): void => this.write('error', parts);
  warn = (...parts: unknown[]): void => this.write('warn', parts);
  info = (...parts: unknown[]): void => this.write('info', parts);
  debug = (...parts: unknown[]): void => this.write('debug', parts);

  private write(level: Level, parts: unknown[]): void {
    const { logHandler } = this.kit.config;
    if (logHandler) this.kit.guard(() => logHandler(levels[level], this.lineOf(level, parts)));
    this.show(level, parts);
  }

  private show(level: Level, parts: unknown[]): void {
    const { profile, config, sampling } = this.kit;
    const isForAll = profile.showsLogTo === 'all' && levels[level] <= profile.logLevel(config.env);
    if (isForAll || sampling.isWhiteList) console[level](this.lineOf(level, parts));
    else if (!sampling.isKnown && this.waiting.length < mostWaiting) this.waiting.push([level, parts]);
  }

  private lineOf(level: Level, parts: unknown[]): string {
    return this.kit.profile.logLine(level.toUpperCase(), parts.map(stringifyError).join(' '));
  }
}
