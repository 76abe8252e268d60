import { useService } from '../foundation/container/useService';
import { action, methods, useActions } from '../foundation/network/useActions';
import type { StarFile } from './StarApi';
import { type StarService, starServiceToken } from './StarService';

/** What a screen can do with favourites. Each action is {state, run, runOrThrow}. */
export const useStar = () => useActions(starActions, useService(starServiceToken));

const starActions = (service: StarService) => ({
  ...methods(service, ['batchQuery']),
  setStarBatch: action(({ items, addStar }: { items: readonly StarFile[]; addStar: boolean }) =>
    service.setStarBatch(items, addStar),
  ),
});
