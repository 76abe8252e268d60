/**
 * Waits for the work, but not longer than the limit. Answers nothing when it was not done by then. However long this
 * process stands still meanwhile, that is one part of the time: pages and engines stand still with it.
 */
export async function settledWithin<Value>(
  work: Promise<Value>,
  limitMs: number,
): Promise<Value | undefined> {
  let timer: NodeJS.Timeout | undefined;
  let partsLeft = 10;
  const limit = new Promise<undefined>(resolve => {
    timer = setInterval(() => --partsLeft || resolve(undefined), limitMs / partsLeft);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearInterval(timer);
  }
}
