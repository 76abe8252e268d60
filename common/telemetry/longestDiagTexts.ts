/** Letters of each text in the trail of what happened to transfers. Pages keep to it, and the host sees to it. */
export const longestDiagTexts = {
  journeyId: 64,
  taskId: 64,
  batchId: 64,
  direction: 16,
  stage: 32,
  result: 24,
  errorCategory: 32,
  errorCode: 32,
  httpStatus: 8,
  downloadHost: 128,
  xTraceId: 64,
  osErrno: 24,
  detail: 96,
};
