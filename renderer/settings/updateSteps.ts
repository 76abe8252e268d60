import type { UpdateCheck, UpdateEvent } from '../../common/updateRecords';

export interface UpdateStep {
  state:
    | 'idle'
    | 'checking'
    | 'latest'
    | 'forAdministrator'
    | 'available'
    | 'downloading'
    | 'ready'
    | 'error';
  /** Of the newer client, as far as one is known. */
  version: string;
  notes: string[];
  /** How much of it has come. */
  percent?: number;
}

export const noUpdate: UpdateStep = { state: 'idle', version: '', notes: [] };

export function afterCheck({
  hasUpdate,
  failed,
  isForAdministrator,
  latestVersion = '',
  releaseNotes = '',
}: UpdateCheck): UpdateStep {
  if (failed) return { ...noUpdate, state: 'error' };
  if (isForAdministrator) return { ...noUpdate, state: 'forAdministrator' };
  if (!hasUpdate) return { ...noUpdate, state: 'latest' };
  const notes = releaseNotes.split('\n').map(line => line.trim());
  return { state: 'available', version: latestVersion, notes: notes.filter(Boolean) };
}

/** The host may load an update by itself: its events count in every state. */
export function afterEvent(step: UpdateStep, event: UpdateEvent): UpdateStep {
  switch (event.type) {
    case 'progress':
      return { ...step, percent: event.progress?.percent };
    case 'ready-to-install':
      return { ...step, state: 'ready', version: event.info?.version || step.version, percent: undefined };
    case 'verify-failed':
    case 'error':
      return { ...step, state: 'error', percent: undefined };
    default:
      return step;
  }
}
