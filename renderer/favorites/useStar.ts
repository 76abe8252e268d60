import { useMemo } from 'react';
import { useService } from '../foundation/container/useService';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import type { StarFile, StarQuery } from './StarApi';
import { type StarService, starServiceToken } from './StarService';

/** What a screen can do with favourites. Each action is {state, run, runOrThrow}. */
export function useStar() {
  const service = useService(starServiceToken);
  const calls = useMemo(() => starCalls(service), [service]);
  return {
    batchQuery: useAsyncAction(calls.batchQuery, { trackState: false }),
    setStarBatch: useAsyncAction(calls.setStarBatch),
  };
}

const starCalls = (service: StarService) => ({
  batchQuery: (items: readonly StarQuery[], signal?: AbortSignal) => service.batchQuery(items, signal),
  setStarBatch: ({ items, addStar }: { items: readonly StarFile[]; addStar: boolean }) =>
    service.setStarBatch(items, addStar),
});
