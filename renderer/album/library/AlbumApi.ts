import { harbelFileLibClient } from '../../../common/wire/harbelFileLibClient';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { needed } from '../../foundation/request/needed';
import { passEmptyPages } from '../../foundation/request/passEmptyPages';
import type { RequestService } from '../../foundation/request/RequestService';
import type { PhotoId } from '../records';

const {
  LibGetPicGroup,
  LibNewPageListGet,
  LibPageListGet,
  LibCreatePicGroup,
  LibModPicGroup,
  LibDeletePicGroup,
  LibSetGroupCover,
  LibBatchMovePicToGroup,
} = harbelFileLibClient;

const withAddresses = { get_abstract_url: true };

export interface GroupPageQuery {
  libId: number;
  groupId: number;
  sortType: number;
  localVersion: string;
  count: number;
  isDescOrder: boolean;
}

export interface AlbumApiNeeds {
  request: Pick<RequestService, 'webapp'>;
}

export const albumApiToken = createServiceToken<AlbumApi>('AlbumApi');

/** The photo library of the account and its albums. */
export class AlbumApi {
  constructor(private readonly needs: AlbumApiNeeds) {}

  async getGroups() {
    const { groups = [] } = await this.request.webapp({ ...LibGetPicGroup, data: withAddresses });
    return { groups };
  }

  /** One album, page by page. */
  async listPhotos({ libId, groupId, sortType, localVersion, count, isDescOrder }: GroupPageQuery) {
    const read = (local_version: string) =>
      this.request.webapp({
        ...LibNewPageListGet,
        data: {
          lib_id: libId,
          group_id: groupId,
          sort_type: sortType,
          local_version,
          count,
          is_desc_order: isDescOrder,
          ...withAddresses,
        },
      });
    const answer = await passEmptyPages(
      localVersion,
      read,
      ({ FileItem_items, finish_flag, server_version }) =>
        FileItem_items?.length || finish_flag ? undefined : server_version,
    );
    return {
      items: answer.FileItem_items ?? [],
      finishFlag: answer.finish_flag === true,
      serverVersion: answer.server_version ?? '',
    };
  }

  async listAll({ offset, count, sortType }: { offset: number; count: number; sortType: number }) {
    const data = { lib_id: 2, offset, count, sort_type: sortType, group_id: 0, ...withAddresses };
    const { FileItem_items: items = [] } = await this.request.webapp({ ...LibPageListGet, data });
    return { items, hasMore: items.length > 0 };
  }

  async createGroup({ groupName }: { groupName: string }) {
    const data = { group_name: groupName };
    const { group_id, group_name } = await this.request.webapp({ ...LibCreatePicGroup, data });
    return { groupId: needed(group_id), groupName: group_name ?? groupName };
  }

  async modGroup(group: { groupId: number; srcGroupName: string; dstGroupName: string }): Promise<void> {
    const { groupId: group_id, srcGroupName: src_group_name, dstGroupName: dst_group_name } = group;
    const data = { group_id, src_group_name, dst_group_name };
    await this.request.webapp({ ...LibModPicGroup, data });
  }

  async deleteGroup({ groupId, groupName }: { groupId: number; groupName: string }): Promise<void> {
    const data = { group_id: groupId, group_name: groupName };
    await this.request.webapp({ ...LibDeletePicGroup, data });
  }

  async setGroupCover({ groupId, fileId, pdirKey }: { groupId: number } & PhotoId): Promise<void> {
    const data = { group_id: groupId, file_id: fileId, pdir_key: pdirKey };
    await this.request.webapp({ ...LibSetGroupCover, data });
  }

  /** All of them or none. */
  async batchMovePicToGroup(move: {
    srcGroupId: number;
    dstGroupId: number;
    fileList: PhotoId[];
  }): Promise<void> {
    const items = move.fileList.map(({ fileId, pdirKey }) => ({ file_id: fileId, pdir_key: pdirKey }));
    const data = { src_group_id: move.srcGroupId, dst_group_id: move.dstGroupId, items };
    await this.request.webapp({ ...LibBatchMovePicToGroup, data });
  }

  private get request() {
    return this.needs.request;
  }
}
