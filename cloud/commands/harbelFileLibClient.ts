import type { harbelFileLibClient } from '../../common/wire/harbelFileLibClient';
import { text } from './fields';
import type { Rows } from './row';

export const fileLibRows: Rows<typeof harbelFileLibClient> = {
  LibDirPathGet({ uid }, { dir_key }, { store }) {
    const path = store.drive.path(uid, text(dir_key));
    return { items: path.map(({ key, name }) => ({ dir_key: key, dir_name: name })) };
  },
};
