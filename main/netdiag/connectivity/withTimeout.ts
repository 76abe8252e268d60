import { giveUpAfter } from '../../../common/limit';

/** Nobody waits longer; the work itself may go on. */
export function withTimeout<Value>(work: Promise<Value>, ms: number, label: string): Promise<Value> {
  return new Promise((resolve, reject) => {
    const late = () => reject(new Error(`${label}超时（${Math.round(ms / 1000)}s）`));
    work.then(resolve, reject).finally(giveUpAfter(ms, late));
  });
}
