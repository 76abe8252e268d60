import type { CloudRequest } from '../CloudRequest';
import { isCount } from '../isCount';

/** What goes wrong on purpose, for requests that match. */
export interface Fault {
  match?: { protocol?: string; name?: string; path?: string; uid?: string };
  /** After so many requests the fault is over. */
  times?: number;
  /** What was asked is done first. Unless the fault says more, the answer is then dropped. */
  after?: true;
  delayMs?: number;
  /** The request waits until the fault is taken back. */
  held?: true;
  /** What was asked is done after the delay, also when whoever asked has given up. */
  anyway?: true;

  // At most one of these four.
  retcode?: number;
  status?: number;
  hang?: true;
  drop?: true;

  /** Where the code stands in the answer. */
  form?: 'header' | 'top' | 'data' | 'rest';
  /** The connection breaks after so many bytes of a body, the request's or the answer's. */
  cutAfter?: number;
  /** Each connection is held to it, in both directions. */
  bytesPerSecond?: number;
  /** The head of the answer comes, and then nothing. */
  stall?: true;
  /** The part is said to begin one byte later than it does; or the whole comes in its place. */
  range?: 'shifted' | 'ignored';
  /** Other bytes; or a size that is one byte more. */
  content?: 'other' | 'longer';
  /** Any more at a time are refused with 503. */
  connections?: number;
  /** What the fields of these names hold, wherever in the answer they stand. */
  fields?: Record<string, unknown>;
}

const isTrue = (value: unknown) => value === true;
const oneOf =
  (...values: string[]) =>
  (value: unknown) =>
    values.includes(value as string);

const fields: Record<keyof Fault, (value: unknown) => boolean> = {
  match: value => typeof value === 'object',
  times: isCount,
  after: isTrue,
  delayMs: isCount,
  held: isTrue,
  anyway: isTrue,
  retcode: Number.isSafeInteger,
  status: isCount,
  hang: isTrue,
  drop: isTrue,
  form: oneOf('header', 'top', 'data', 'rest'),
  cutAfter: isCount,
  bytesPerSecond: value => isCount(value) && value !== 0,
  stall: isTrue,
  range: oneOf('shifted', 'ignored'),
  content: oneOf('other', 'longer'),
  connections: isCount,
  fields: value => typeof value === 'object',
};
const effects = ['retcode', 'status', 'hang', 'drop'] as const;

export class Faults {
  private list: Fault[] = [];

  /** Answers what is wrong with the list, if anything. */
  set(list: unknown): string | undefined {
    if (!Array.isArray(list)) return 'Send a list of faults.';
    for (const fault of list as Fault[]) {
      for (const [field, value] of Object.entries(fault)) {
        const isGood = fields[field as keyof Fault];
        if (!isGood) return `A fault has no field "${field}".`;
        if (!isGood(value)) return `A fault can't have the "${field}" ${JSON.stringify(value)}.`;
      }
      if (effects.filter(effect => fault[effect] !== undefined).length > 1) {
        return `A fault has at most one of ${effects.join(', ')}.`;
      }
    }
    this.list = (list as Fault[]).map(fault => {
      const saysMore = Object.keys(fault).some(field => !['match', 'times', 'after'].includes(field));
      return fault.after && !saysMore ? { ...fault, drop: true } : { ...fault };
    });
    return undefined;
  }

  /** The first that matches; it counts as used. */
  take(request: CloudRequest): Fault | undefined {
    const fault = this.find(request);
    if (fault?.times !== undefined) fault.times--;
    return fault;
  }

  /** The same without counting. */
  find(request: CloudRequest): Fault | undefined {
    const [, protocol, name] = /^\/webapp\/json\/([^/]*)\/([^/]*)$/.exec(request.path) ?? [];
    const uid = request.cookies.get('uid');
    return this.list.find(({ match = {}, times = 1 }) => {
      if (times <= 0) return false;
      if (match.path !== undefined && !request.path.startsWith(match.path)) return false;
      return (
        (match.protocol ?? protocol) === protocol &&
        (match.name ?? name) === name &&
        String(match.uid ?? uid) === String(uid)
      );
    });
  }
}
