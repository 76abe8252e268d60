import { useEffect, useState } from 'react';
import '../../bridge/page/globals';
import type { Channel } from '../../bridge/channel';

/** What a diagnosis would do; absent until the host has told. */
export function usePlan<Plan>(channel: Channel<'request', [], Plan>): Plan | undefined {
  const [plan, setPlan] = useState<Plan>();
  useEffect(() => {
    vdBridge.ipc.invoke(channel).then(setPlan, () => {});
  }, [channel]);
  return plan;
}
