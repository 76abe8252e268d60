import type { DownloadHttpDiagnostics } from '../download/DownloadRecord';

/** The status of 400 or more that a start has met last. */
export function lastHttpErrorOf(diagnostics: DownloadHttpDiagnostics | undefined): number | undefined {
  if (!diagnostics) return undefined;
  const { samples, lastGet } = diagnostics;
  const failed = [...samples].reverse().find(({ statusCode }) => statusCode >= 400);
  if (failed) return failed.statusCode;
  return lastGet && lastGet.statusCode >= 400 ? lastGet.statusCode : undefined;
}
