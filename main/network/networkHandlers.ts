import { channels } from '../../bridge/channels';
import type { NetworkState } from '../../common/networkRecords';
import type { Shell } from '../../shell/types';
import { record, text, texts } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { tellPages } from '../bridge/tellPages';
import { createMainLogger } from '../log/logger';
import type { CollectorPost } from './CollectorPost';
import type { PictureCaching } from './PictureCaching';
import type { WebRequestProxy } from './WebRequestProxy';

const log = createMainLogger('main');
const pollMs = 5000;
/** After a sleep the network needs a moment to come back. */
const afterResumeMs = 1000;

interface NetworkHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  webRequests: WebRequestProxy;
  collectorPost: CollectorPost;
  pictureCaching: PictureCaching;
  isOnline(): boolean;
}

/** Serves the pages' web requests, and tells every page when the service goes out of reach or comes back. */
export function registerNetworkHandlers({
  shell,
  registry,
  webRequests,
  collectorPost,
  pictureCaching,
  isOnline,
}: NetworkHandlerNeeds): void {
  const stateOf = (online: boolean): NetworkState => ({
    status: online ? 'online' : 'offline',
    type: 'unknown',
  });

  registry.handle(channels.network.request, (_page, request) => {
    const { url, headers, method } = record(request);
    text(url);
    text(method ?? '');
    record(headers ?? {});
    return webRequests.request(request);
  });
  registry.handle(channels.network.readText, (_page, address) => webRequests.readText(text(address)));
  registry.listen(channels.network.sendBeacons, (_page, addresses) => {
    for (const address of texts(addresses)) collectorPost.sendBeacon(address);
  });
  registry.listen(channels.network.sendReport, (_page, report) => {
    const { address, body } = record(report);
    collectorPost.sendReport(text(address), text(body));
  });
  registry.listen(channels.network.forgetPictures, () => {
    pictureCaching.forgetAll(shell.session).catch(error => log.warn('pictures are still kept:', error));
  });

  let known = isOnline();
  const poll = () => {
    const online = isOnline();
    if (online === known) return;
    known = online;
    tellPages({ app: shell.app, registry }, channels.network.eventBroadcast, {
      type: 'status-change',
      state: stateOf(online),
    });
  };
  registry.handle(channels.network.getNetworkState, () => {
    // Whoever has asked must hear of the next change.
    poll();
    return stateOf(known);
  });
  setInterval(poll, pollMs).unref();
  shell.system.resumed.on(() => setTimeout(poll, afterResumeMs));
}
