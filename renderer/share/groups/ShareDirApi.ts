import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { harbelShareDir } from '../../../common/wire/harbelShareDir';
import { type DirListing, mapDirListing } from '../../drive/api/listings';
import type { RequestService } from '../../foundation/request/RequestService';
import type { ShareDirCopyRequest, ShareDirEntry } from '../records';

/** The group that a command is about. */
export interface ShareRoot {
  shareRootDirUin: number;
  shareRootDirKey: string;
}

/** A folder of it, and the one above. */
export interface ShareDirPlace extends ShareRoot {
  pdirKey: string;
  ppdirKey: string;
}

/** Some things that lie there. */
interface FilesOfPlace extends ShareDirPlace {
  files: readonly Pick<ShareDirEntry, 'key' | 'name'>[];
}

export const shareDirPageSize = 100;
export const drivePageSize = 200;

/** Share groups: folders that several accounts use together. */
export class ShareDirApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  async listShareDirs({ loadType }: { loadType: number }) {
    const data = { load_type: loadType };
    const { dir_list = [] } = await this.request.webapp({ ...harbelShareDir.ShareDirDirList, data });
    return dir_list;
  }

  async createShareDir({ dirName }: { dirName: string }): Promise<void> {
    const data = { dir_name: dirName, dir_desc: '', dir_type: 0 };
    await this.request.webapp({ ...harbelShareDir.ShareDirDirCreate, data });
  }

  async dissolveShareDir({ dirKey }: { dirKey: string }): Promise<void> {
    const owner = toOwner({ shareRootDirUin: 0, shareRootDirKey: dirKey });
    const data = { dir_key: dirKey, pdir_key: '', owner };
    await this.request.webapp({ ...harbelShareDir.ShareDirDirDelete, data });
  }

  /** A page of a folder of a group. */
  async listDirFiles(request: ShareRoot & { pdirKey: string; dirKey: string; start: number }) {
    const folder = {
      dir_key: request.dirKey,
      get_type: 0,
      start: request.start,
      count: shareDirPageSize,
      sort_field: 2,
      reverse_order: false,
      get_abstract_url: true,
    };
    const { disk_dir_batch_list_msg_rsp: answer } = await this.request.webapp({
      ...harbelShareDir.ShareDirAllList,
      data: {
        disk_dir_batch_list_msg_req: { pdir_key: request.pdirKey, dir_list: [folder] },
        owner: toOwner(request),
      },
    });
    const { dir_list: dirs = [], file_list: files = [] } = answer?.dir_list?.[0] ?? {};
    return { dirs, files };
  }

  /** A page of a folder of the drive. */
  async listHarbelDir({ dirKey, start }: { dirKey: string; start: number }): Promise<DirListing> {
    const page = { load_type: 1, ...(start && { start }), count: drivePageSize } as const;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskDirFileInfoList,
      data: { dir_key: dirKey, dir_name: '', ...page, get_abstract_url: true },
    });
    return mapDirListing(answer, dirKey);
  }

  /** Also of a folder. */
  async renameFile({
    fileId,
    srcFilename,
    dstFilename,
    ...place
  }: ShareDirPlace & { fileId: string; srcFilename: string; dstFilename: string }): Promise<void> {
    await this.request.webapp({
      ...harbelShareDir.ShareDirFileModify,
      data: {
        ppdir_key: place.ppdirKey,
        pdir_key: place.pdirKey,
        dst_filename: dstFilename,
        src_filename: srcFilename,
        owner: toOwner(place),
        file_id: fileId,
        modify_type: 0,
      },
    });
  }

  async deleteFiles(request: FilesOfPlace): Promise<void> {
    const data = { file_list: toFileList(request), owner: toOwner(request) };
    await this.request.webapp({ ...harbelShareDir.ShareDirDirFileBatchDelete, data });
  }

  async copyFromHarbel(request: ShareDirCopyRequest): Promise<void> {
    await this.request.webapp({
      ...harbelShareDir.ShareDirDirFileCopyFromHarbel,
      data: {
        src_pdir_key: request.srcPdirKey,
        src_ppdir_key: request.srcPpdirKey,
        file_list: request.fileList.map(({ ppdirKey, pdirKey, fileId, filename }) => ({
          ppdir_key: ppdirKey,
          pdir_key: pdirKey,
          file_id: fileId,
          filename,
        })),
        dir_list: request.dirList.map(({ ppdirKey, pdirKey, dirKey, dirName }) => ({
          ppdir_key: ppdirKey,
          pdir_key: pdirKey,
          dir_key: dirKey,
          dir_name: dirName,
        })),
        dst_pdir_key: request.dstPdirKey,
        dst_ppdir_key: request.dstPpdirKey,
        dst_owner_uin: request.dstOwnerUin,
        owner: toOwner(request),
      },
    });
  }

  async copyToHarbel(request: FilesOfPlace & { dstPdirKey: string; dstPpdirKey: string }): Promise<void> {
    await this.request.webapp({
      ...harbelShareDir.ShareDirDirFileCopyToHarbel,
      data: {
        src_pdir_key: request.pdirKey,
        src_ppdir_key: request.ppdirKey,
        file_list: toFileList(request),
        dst_pdir_key: request.dstPdirKey,
        dst_ppdir_key: request.dstPpdirKey,
        owner: toOwner(request),
      },
    });
  }
}

const toOwner = ({ shareRootDirUin, shareRootDirKey }: ShareRoot) => ({
  share_root_dir_uin: shareRootDirUin,
  share_root_dir_key: shareRootDirKey,
});

const toFileList = ({ ppdirKey, pdirKey, files }: FilesOfPlace) =>
  files.map(({ key, name }) => ({ ppdir_key: ppdirKey, pdir_key: pdirKey, file_id: key, filename: name }));
