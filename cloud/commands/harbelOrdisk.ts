import type { harbelOrdisk } from '../../common/wire/harbelOrdisk';
import { packLink } from '../contents/downloads';
import { list, text } from '../fields';
import { Refusal } from '../refusal';
import type { Rows } from './row';

export const ordiskRows: Rows<typeof harbelOrdisk> = {
  DiskFilePackageDownload({ uid }, { pdir_list, zip_filename }, cloud) {
    const keys = list(pdir_list).flatMap(({ dir_list, file_list }) => [
      ...list(dir_list).map(({ dir_key }) => text(dir_key)),
      ...list(file_list).map(({ file_id }) => text(file_id)),
    ]);
    if (keys.length > cloud.control.limits.batch) throw new Refusal(1086);
    return { ...packLink(uid, keys, cloud), zip_filename: text(zip_filename) };
  },
};
