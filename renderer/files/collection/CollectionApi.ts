import type { Loose } from '../../../common/wire/command';
import { type CollectionEntry, harbelCollectorClient } from '../../../common/wire/harbelCollectorClient';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import type { RequestService } from '../../foundation/request/RequestService';

export const collectionApiToken = createServiceToken<CollectionApi>('CollectionApi');

export class CollectionApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async listCollections({
    count,
    offset,
    orderType = 1,
  }: {
    count: number;
    offset: number;
    orderType?: number;
  }) {
    const answer: {
      Collection_items?: Loose<CollectionEntry>[];
      collection_list?: Loose<CollectionEntry>[];
      items?: Loose<CollectionEntry>[];
      total_count?: number;
    } = await this.request.webapp({
      ...harbelCollectorClient.GetCollectionList,
      data: { count, offset, order_type: orderType },
    });
    const rawItems = answer.Collection_items ?? answer.collection_list ?? answer.items ?? [];
    return { rawItems, finishFlag: rawItems.length < count, totalCount: answer.total_count ?? 0 };
  }
}
