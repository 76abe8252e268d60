import { useRef, useState } from 'react';
import '../../bridge/page/globals';
import { channels } from '../../bridge/channels';
import type { NetDiagKind } from '../../common/netDiag';

interface Step {
  kind: NetDiagKind;
  name: string;
  /** Never fails: whoever does the step shows what went wrong. */
  start: () => Promise<void>;
}

/** All diagnoses, one after the other. */
export function useSteps(steps: Step[]) {
  const [stage, setStage] = useState<string>();
  const [isStopping, setStopping] = useState(false);
  const isStopped = useRef(false);
  return {
    /** Which step is under way; nothing between the runs. */
    stage,
    isStopping,
    async start(show: (kind: NetDiagKind) => void) {
      isStopped.current = false;
      setStopping(false);
      for (const [index, { kind, name, start }] of steps.entries()) {
        if (isStopped.current) break;
        show(kind);
        setStage(`（${index + 1}/${steps.length}）${name}`);
        await start();
      }
      setStage(undefined);
    },
    /** The step under way comes to its end; an upload test comes to it soon. */
    stop() {
      isStopped.current = true;
      setStopping(true);
      vdBridge.ipc.invoke(channels.netdiag.cancelUpload).catch(() => {});
    },
  };
}
