/** Of uploads, their batches, and whatever else is no cloud item of the download list. */
export const newTaskId = (): string => `task-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`;
