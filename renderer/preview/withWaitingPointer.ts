/** The pointer tells that what was clicked is on its way. */
export async function withWaitingPointer<Result>(work: Promise<Result>): Promise<Result> {
  const { style } = document.documentElement;
  style.cursor = 'wait';
  try {
    return await work;
  } finally {
    style.cursor = '';
  }
}
