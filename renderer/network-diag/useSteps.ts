import { useRef, useState } from 'react';
import type { NetDiagKind } from '../../common/netDiag';

interface Step {
  kind: NetDiagKind;
  name: string;
  /** Never fails: whoever does the step shows what went wrong. */
  start: () => Promise<void>;
  /** Has the step come to its end soon. */
  stop?: () => Promise<void>;
}

/** All diagnoses, one after the other. */
export function useSteps(steps: Step[]) {
  const [stage, setStage] = useState<string>();
  const [isStopping, setStopping] = useState(false);
  const isStopped = useRef(false);
  const current = useRef<Step>(undefined);
  return {
    /** Which step is under way; nothing between the runs. */
    stage,
    isStopping,
    async start(show: (kind: NetDiagKind) => void) {
      isStopped.current = false;
      setStopping(false);
      for (const [index, step] of steps.entries()) {
        if (isStopped.current) break;
        const { kind, name, start } = step;
        current.current = step;
        show(kind);
        setStage(`（${index + 1}/${steps.length}）${name}`);
        await start();
      }
      setStage(undefined);
    },
    /** The step under way comes to its end. */
    stop() {
      isStopped.current = true;
      setStopping(true);
      current.current?.stop?.().catch(() => {});
    },
  };
}
