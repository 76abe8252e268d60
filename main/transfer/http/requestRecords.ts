import type { DownloadHttpDiagnostics, GetRecord } from '../download/DownloadRecord';
import type { RequestResult, SessionRequest } from './SessionRequest';

const mostSamples = 4;

/** Notes down how a GET of a start went. */
export function recordGet(request: SessionRequest, result: RequestResult, message: string): void {
  const { diagnostics } = request.order;
  if (!diagnostics) return;
  const record = summarizeGetRecord(request, result, message);
  diagnostics.settledGets++;
  diagnostics.lastGet = record;
  if (!record.issues.length) return;
  diagnostics.anomalousGets++;
  if (diagnostics.samples.length < mostSamples) diagnostics.samples.push(record);
}

function summarizeGetRecord(request: SessionRequest, result: RequestResult, message: string): GetRecord {
  const { requestId, range } = request.order;
  const { route, fellBackToPageHost, facts, expectedBytes, statusCode, received } = request;
  const issues: string[] = [];
  if (result === 'network_error' || result === 'timeout') issues.push(result);
  if (statusCode >= 400) issues.push('http_error');
  if (result === 'invalid_response') issues.push(message);
  else {
    if (range && statusCode === 200) issues.push('range_ignored');
    if (statusCode < 400 && expectedBytes !== undefined && received < expectedBytes)
      issues.push('short_body');
  }
  return {
    requestId,
    route,
    fellBackToPageHost,
    requestRange: range,
    responseRange: facts?.range,
    declaredBytes: facts?.declaredBytes,
    encoded: facts?.encoded,
    expectedBytes,
    statusCode,
    received,
    result,
    issues,
  };
}

/** The status of 400 or more that a start has met last. */
export function lastHttpErrorOf(diagnostics: DownloadHttpDiagnostics | undefined): number | undefined {
  if (!diagnostics) return undefined;
  const { samples, lastGet } = diagnostics;
  const failed = samples.findLast(({ statusCode }) => statusCode >= 400);
  if (failed) return failed.statusCode;
  return lastGet && lastGet.statusCode >= 400 ? lastGet.statusCode : undefined;
}
