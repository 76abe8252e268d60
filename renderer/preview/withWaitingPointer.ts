let waiting = 0;

/** The pointer tells that what was clicked is on its way. */
export async function withWaitingPointer<Result>(work: Promise<Result>): Promise<Result> {
  const { style } = document.documentElement;
  waiting += 1;
  style.cursor = 'wait';
  try {
    return await work;
  } finally {
    waiting -= 1;
    if (!waiting) style.cursor = '';
  }
}
