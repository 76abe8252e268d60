import { giveUpAfter } from '../../common/limit';

/** Waits for the work, but not longer than the limit. Answers nothing when it was not done by then. */
export function settledWithin<Value>(work: Promise<Value>, limitMs: number): Promise<Value | undefined> {
  return new Promise((resolve, reject) => {
    const late = () => resolve(undefined);
    work.then(resolve, reject).finally(giveUpAfter(limitMs, late));
  });
}
