import { harbelRecentFeedClient } from '../../common/wire/harbelRecentFeedClient';
import type { RequestService } from '../foundation/request/RequestService';

const load_type = 1;

/** What the account has done lately, as the service tells it. */
export class RecentFeedApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  /** The newest days, or those after the version. */
  getDayList(localVersion = '') {
    const data = { local_version: localVersion, load_type };
    return this.request.webapp({ ...harbelRecentFeedClient.GetRecentFeedDayList, data });
  }

  getDayDetail(localVersion: string, dayId: number) {
    const data = { local_version: localVersion, day_feed_id: String(dayId) };
    return this.request.webapp({ ...harbelRecentFeedClient.GetRecentFeedDayDetail, data });
  }

  getFeedDetail(feedId: string, localVersion: string, count: number) {
    const data = { local_version: localVersion, feed_id: feedId, count, load_type };
    return this.request.webapp({ ...harbelRecentFeedClient.PageGetRecentFeedDetail, data });
  }

  batchDelRecentFeedItem(feedIds: string[]) {
    const data = { feed_id_list: feedIds };
    return this.request.webapp({ ...harbelRecentFeedClient.BatchDelRecentFeedItem, data });
  }
}
