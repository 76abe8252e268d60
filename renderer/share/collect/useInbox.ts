import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { usePlatform } from '../../foundation/platform/usePlatform';
import type { InboxFolder } from './InboxApi';
import { type InboxService, inboxServiceToken } from './InboxService';

/** What a screen can do with links that collect files. Each action is {state, run, runOrThrow}. */
export function useInbox() {
  const service = useService(inboxServiceToken);
  const { clipboard } = usePlatform();
  const calls = useMemo(() => inboxCalls(service), [service]);
  return {
    createInbox: useAsyncAction(calls.createInbox),
    setExpiredTime: useAsyncAction(calls.setExpiredTime),
    stopInbox: useAsyncAction(calls.stopInbox),
    copyLink: useAsyncAction(clipboard.writeText, { trackState: false, skipNetworkCheck: true }),
  };
}

const inboxCalls = (service: InboxService) => ({
  createInbox: (folder: InboxFolder) => service.createInbox(folder),
  setExpiredTime: (inboxKey: string, expiredTime: number) => service.setExpiredTime(inboxKey, expiredTime),
  stopInbox: (inboxKey: string) => service.stopInbox(inboxKey),
});
