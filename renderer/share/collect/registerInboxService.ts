import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { InboxApi } from './InboxApi';
import { InboxService, inboxServiceToken } from './InboxService';

export const registerInboxService = (container: ServiceContainer): void =>
  container.register(
    inboxServiceToken,
    () => new InboxService({ api: new InboxApi(container.resolve(requestServiceToken)) }),
  );
