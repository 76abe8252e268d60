import type { Fields } from '../../../../common/isRecord';
import type { KitLogger } from './KitLogger';
import { stringifyError } from './texts';

type Item = string | Error | Fields;

interface CustomKind {
  /** Whether an item's own level and type count. */
  canCustom?: boolean;
  /** Sent only of users whom the collector has on its list. */
  isWhiteListDyeLog?: boolean;
}

const longestMs = 60_000;

/** What is reported by hand. A wrong call is told to the kit's log, never to the caller. */
export abstract class CustomReports {
  abstract readonly logger: KitLogger;
  private readonly timers = new Map<string, { start: number; extras: Fields }>();

  protected abstract publishCustom(facts: Fields[]): void;

  sendCustomLogs(
    items: readonly Item[],
    level = 'info',
    type = 'normal',
    { canCustom = false, isWhiteListDyeLog }: CustomKind = {},
  ): void {
    this.publishCustom(
      items.map(item => {
        const fields: Fields =
          typeof item === 'string' ? { msg: item } : item instanceof Error ? { msg: item } : item;
        const { msg = '' } = fields;
        const isError = msg instanceof Error;
        const errorMsg = isError ? msg.message : level === 'custom_error' ? msg : undefined;
        const kind = {
          level: (canCustom && fields.level) || level,
          type: (canCustom && fields.type) || type,
        };
        return {
          ...{ errorMsg, ...fields, msg: isError ? stringifyError(msg) : msg, ...kind },
          ...(isWhiteListDyeLog && { isWhiteListDyeLog }),
        };
      }),
    );
  }

  info(...items: Item[]): void {
    this.sendCustomLogs(items);
  }

  whiteListInfo(...items: Item[]): void {
    this.sendCustomLogs(items, 'info', 'normal', { canCustom: true, isWhiteListDyeLog: true });
  }

  report(...items: Item[]): void {
    this.sendCustomLogs(items, 'report', 'normal', { canCustom: true });
  }

  error(...items: Item[]): void {
    this.sendCustomLogs(items, 'custom_error');
  }

  reportEvent(event: string | Fields): void {
    if (!event) return;
    const { name, ...fields } = typeof event === 'string' ? { name: event, msg: 'report_event' } : event;
    if (!name) {
      this.logger.warn('reportEvent params error');
      return;
    }
    if (typeof name !== 'string') this.logger.warn('reportEvent params name must be string');
    this.sendCustomLogs([{ ...fields, name: String(name) }], 'info', 'custom_event');
  }

  time(name: string, extras: Fields = {}): void {
    if (typeof name !== 'string') this.logger.warn('time: first param must be a string');
    else if (this.timers.has(name)) this.logger.warn(`Timer ${name} already exists`);
    else this.timers.set(name, { start: Date.now(), extras });
  }

  timeEnd(name: string, extras: Fields = {}): void {
    if (typeof name !== 'string') {
      this.logger.warn('timeEnd: first param must be a string');
      return;
    }
    const timer = this.timers.get(name);
    if (!timer) {
      this.logger.warn(`Timer ${name} does not exist`);
      return;
    }
    this.timers.delete(name);
    this.sendTime({ ...timer.extras, ...extras, name, duration: Date.now() - timer.start });
  }

  reportTime(...[first, second]: [name: string, duration: number] | [record: Fields]): void {
    const isRecord = typeof first === 'object' && first !== null;
    const { name, duration, ...extras } = isRecord ? first : { name: first, duration: second };
    if (typeof name !== 'string' || typeof duration !== 'number') {
      const wrong = typeof name === 'string' ? 'second param must be number' : 'first param must be a string';
      this.logger.warn(`reportTime: ${isRecord ? 'params error' : wrong}`);
    } else if (!(duration >= 0 && duration <= longestMs)) {
      this.logger.warn('reportTime: duration must between 0 and 60000');
    } else this.sendTime({ ...extras, name, duration });
  }

  private sendTime(facts: Fields): void {
    this.sendCustomLogs([{ msg: 'custom_time', ...facts }], 'info', 'custom_time');
  }
}
