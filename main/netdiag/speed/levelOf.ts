import type { NetDiagLogEvent } from '../../../common/netDiag';

/** How a result or a verdict stands in the log. */
export const levelOf = (state: string): NetDiagLogEvent['level'] =>
  state === 'ok' ? 'info' : state === 'fail' ? 'error' : 'warn';
