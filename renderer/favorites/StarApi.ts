import { harbelFileLibClient } from '../../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../../common/wire/harbelOrdiskClient';
import type { RequestService } from '../foundation/request/RequestService';

/** A file whose mark is asked for. */
export interface StarQuery {
  key: string;
  pdirKey: string;
  filename: string;
}

export interface StarFile {
  ppdirKey?: string;
  pdirKey: string;
  fileId: string;
  filename: string;
}

export class StarApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async batchQueryStar(items: readonly StarQuery[]): Promise<{ key: string; favorited: boolean }[]> {
    if (!items.length) return [];
    const { FileItem_items = [] } = await this.request.webapp({
      ...harbelFileLibClient.LibBatchQueryGroupStar,
      data: {
        items: items.map(({ key, pdirKey, filename }) => ({ pdir_key: pdirKey, file_id: key, filename })),
        query_option: 2,
      },
    });
    return FileItem_items.map(({ file_id = '', star_flag }) => ({
      key: file_id,
      favorited: star_flag === 1,
    }));
  }

  /** A `ret` of 0, or none, means done. */
  async setStar(files: readonly StarFile[], addStar: boolean): Promise<{ fileId: string; ret: number }[]> {
    if (!files.length) return [];
    const { file = [] } = await this.request.webapp({
      ...harbelOrdiskClient.DiskFileStarSet,
      data: {
        file: files.map(({ ppdirKey = '', pdirKey, fileId, filename }) => ({
          ppdir_key: ppdirKey,
          pdir_key: pdirKey,
          file_id: fileId,
          filename,
        })),
        add_star: addStar,
        to_modify_mtime: true,
      },
    });
    // A result that names no file is that of the one at its place.
    return file.map(({ file_id, ret = 0 }, at) => ({ fileId: file_id || (files[at]?.fileId ?? ''), ret }));
  }
}
