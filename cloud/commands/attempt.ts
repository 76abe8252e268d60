import type { Cloud } from '../Cloud';
import { Refusal } from '../refusal';

/** One entry of a batch fails by itself. */
export function attempt<Result extends object>(
  key: string,
  { control }: Cloud,
  work: () => Result,
): Partial<Result> & { retcode: number; retmsg: string } {
  try {
    control.refusedEntries.check(key);
    return { ...work(), retcode: 0, retmsg: '' };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { retcode: error.code, retmsg: error.message } as ReturnType<typeof attempt<Result>>;
  }
}
