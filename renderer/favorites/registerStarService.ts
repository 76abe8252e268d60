import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { requestServiceToken } from '../foundation/request/RequestService';
import { StarApi } from './StarApi';
import { StarService, starServiceToken } from './StarService';

export const registerStarService = (container: ServiceContainer): void =>
  container.register(
    starServiceToken,
    () => new StarService({ api: new StarApi(container.resolve(requestServiceToken)) }),
  );
