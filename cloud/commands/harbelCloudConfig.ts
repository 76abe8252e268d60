import type { harbelCloudConfig } from '../../common/wire/harbelCloudConfig';
import { list, text } from '../fields';
import type { Rows } from './row';

export const cloudConfigRows: Rows<typeof harbelCloudConfig> = {
  CloudConfigGet: ({ uid }, { item }, { store }) => ({
    item: store.config.get(
      uid,
      list(item).map(({ key }) => text(key)),
    ),
  }),

  CloudConfigSet({ uid }, { item }, { store }) {
    store.config.set(
      uid,
      list(item).map(({ key, value }) => ({ key: text(key), value: text(value) })),
    );
    return {};
  },
};
