/** For what is done to tasks: if it can't be done, the row stays as it is, and says why when the task has failed. */
export const quietly = (done: Promise<unknown>): void => void done.catch(() => {});
