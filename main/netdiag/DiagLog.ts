import type { NetDiagLogEvent } from '../../common/netDiag';

/** Writes a line into the log that the window shows. */
export type DiagLog = (level: NetDiagLogEvent['level'], text: string) => void;
