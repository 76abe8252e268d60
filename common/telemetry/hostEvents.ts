/** What the host reports, beside its errors: how fast transfers are, and what became of an earlier client. */
export const hostEvents = [
  'upload_perf_window',
  'download_perf_window',
  'legacy_process_not_found',
  'legacy_process_killed',
  'legacy_app_not_found',
  'legacy_app_removed',
  'legacy_cleanup_done',
  'legacy_cleanup_failed',
  'legacy_not_found',
  'legacy_detected',
  'legacy_uninstall_triggered',
  'legacy_uninstall_failed',
  'legacy_uninstall_skipped',
] as const;

export type HostEventName = (typeof hostEvents)[number];

const ownFields = ['platform', 'count', 'error', 'install_location'];
const perfField = /^(windowSec|bytes|bytesPerSec|[a-z][\w.-]{0,47}_(n|p50|p95|max|count))$/i;

/** What is wrong with a record of the host. */
export function hostFaults(name: string, fields: Record<string, unknown>): string[] {
  if (!hostEvents.includes(name as HostEventName)) return [`unknown event ${name}`];
  const isPerf = name.endsWith('_perf_window');
  return Object.entries(fields).flatMap(([field, value]) => {
    if (!(isPerf ? perfField.test(field) : ownFields.includes(field))) return [`unknown field ${field}`];
    const isGood = typeof value === 'string' && (!isPerf || /^\d+(\.\d+)?$/.test(value));
    return isGood ? [] : [`wrong ${field}`];
  });
}
