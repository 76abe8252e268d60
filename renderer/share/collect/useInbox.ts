import { useService } from '../../foundation/container/useService';
import { action, methods, useActions } from '../../foundation/network/useActions';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { type InboxService, inboxServiceToken } from './InboxService';

/** What a screen can do with links that collect files. Each action is {state, run, runOrThrow}. */
export const useInbox = () =>
  useActions(inboxActions, useService(inboxServiceToken), usePlatform().clipboard);

const inboxActions = (service: InboxService, clipboard: PlatformAdapter['clipboard']) => ({
  ...methods(service, ['createInbox', 'setExpiredTime', 'stopInbox']),
  copyLink: action(clipboard.writeText, { skipNetworkCheck: true }),
});
