import type { CloudRequest } from '../CloudRequest';

/** What goes wrong on purpose, for requests that match. At most one of the last five is set. */
export interface Fault {
  match?: { protocol?: string; name?: string; path?: string; uid?: string };
  /** After so many requests the fault is over. */
  times?: number;
  /** What was asked is done first. Unless the fault says more, the answer is then dropped. */
  after?: true;
  delayMs?: number;
  retcode?: number;
  /** Where the code stands in the answer. */
  form?: 'header' | 'top' | 'data';
  status?: number;
  hang?: true;
  drop?: true;
}

const fields = ['match', 'times', 'after', 'delayMs', 'retcode', 'form', 'status', 'hang', 'drop'];
const effects = ['retcode', 'status', 'hang', 'drop'] as const;

export class Faults {
  private list: Fault[] = [];

  /** Answers what is wrong with the list, if anything. */
  set(list: unknown): string | undefined {
    if (!Array.isArray(list)) return 'Send a list of faults.';
    for (const fault of list as Fault[]) {
      const unknown = Object.keys(fault).find(field => !fields.includes(field));
      if (unknown) return `A fault has no field "${unknown}".`;
      if (effects.filter(effect => fault[effect] !== undefined).length > 1) {
        return `A fault has at most one of ${effects.join(', ')}.`;
      }
    }
    this.list = (list as Fault[]).map(fault => {
      const saysMore = fault.delayMs !== undefined || effects.some(effect => fault[effect] !== undefined);
      return fault.after && !saysMore ? { ...fault, drop: true } : { ...fault };
    });
    return undefined;
  }

  /** The first that matches; it counts as used. */
  take(request: CloudRequest): Fault | undefined {
    const [, protocol, name] = /^\/webapp\/json\/([^/]*)\/([^/]*)$/.exec(request.path) ?? [];
    const uid = request.cookies.get('uid');
    const fault = this.list.find(({ match = {}, times = 1 }) => {
      if (times <= 0) return false;
      if (match.path !== undefined && !request.path.startsWith(match.path)) return false;
      return (
        (match.protocol ?? protocol) === protocol &&
        (match.name ?? name) === name &&
        String(match.uid ?? uid) === String(uid)
      );
    });
    if (fault?.times !== undefined) fault.times--;
    return fault;
  }
}
