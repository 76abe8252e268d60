import type { harbelCollectorClient } from '../../common/wire/harbelCollectorClient';
import { natural, whole } from '../fields';
import type { Rows } from './row';

export const collectorRows: Rows<typeof harbelCollectorClient> = {
  GetCollectionList(_, data, { control: { collection } }) {
    const offset = natural(data.offset);
    const count = whole(data.count, { from: 1, to: 100, or: 20 });
    return { Collection_items: collection.slice(offset, offset + count), total_count: collection.length };
  },
};
