import { useEffect, useState } from 'react';
import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import type { NetDiagKind, NetDiagLogEvent } from '../../common/netDiag';

export interface LogLine extends NetDiagLogEvent {
  number: number;
}

type Log = Record<NetDiagKind, LogLine[]>;

/** How many lines stay above a new one. */
const kept = 300;

export function addLine(log: Log, event: NetDiagLogEvent): Log {
  const lines = log[event.scope];
  const line = { ...event, number: (lines.at(-1)?.number ?? 0) + 1 };
  return { ...log, [event.scope]: [...lines.slice(-kept), line] };
}

export const emptyLog: Log = { connectivity: [], upload: [], download: [] };

export function useLog(): Log {
  const [log, setLog] = useState(emptyLog);
  useEffect(
    () => vdBridge.ipc.on(channels.netdiag.logEvent, event => setLog(known => addLine(known, event))),
    [],
  );
  return log;
}
