import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { harbelShareDir } from '../../../common/wire/harbelShareDir';
import type { RequestService } from '../../foundation/request/RequestService';
import type { ShareDirCopyRequest } from '../records';

/** The group that a command is about. */
interface ShareRoot {
  shareRootDirUin: number;
  shareRootDirKey: string;
}

/** A file, or in a group also a folder. */
interface FileRef {
  ppdirKey: string;
  pdirKey: string;
  fileId: string;
  filename: string;
}

interface FilesOfGroup extends ShareRoot {
  fileList: readonly FileRef[];
}

interface CopyToHarbelRequest extends FilesOfGroup {
  srcPdirKey: string;
  srcPpdirKey: string;
  dstPdirKey: string;
  dstPpdirKey: string;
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

  async dissolveShareDir({ dirKey, pdirKey, ...root }: ShareRoot & { dirKey: string; pdirKey: string }) {
    const data = { dir_key: dirKey, pdir_key: pdirKey, owner: toOwner(root) };
    await this.request.webapp({ ...harbelShareDir.ShareDirDirDelete, data });
  }

  /** A page of a folder of a group. */
  async listDirFiles({
    pdirKey,
    dirKey,
    start,
    ...root
  }: ShareRoot & { pdirKey: string; dirKey: string; start: number }) {
    const folder = {
      dir_key: dirKey,
      get_type: 0,
      start,
      count: shareDirPageSize,
      sort_field: 2,
      reverse_order: false,
      get_abstract_url: true,
    };
    const { disk_dir_batch_list_msg_rsp: answer } = await this.request.webapp({
      ...harbelShareDir.ShareDirAllList,
      data: {
        disk_dir_batch_list_msg_req: { pdir_key: pdirKey, dir_list: [folder] },
        owner: toOwner(root),
      },
    });
    const { dir_list: dirs = [], file_list: files = [] } = answer?.dir_list?.[0] ?? {};
    return { dirs, files };
  }

  /** A page of a folder of the drive. */
  async listHarbelDir({ dirKey, dirName = '', start }: { dirKey: string; dirName?: string; start: number }) {
    const { DirItem_items: dirs = [], FileItem_items: files = [] } = await this.request.webapp({
      ...harbelOrdiskClient.DiskDirFileInfoList,
      data: {
        dir_key: dirKey,
        dir_name: dirName,
        load_type: 1,
        ...(start && { start }),
        count: drivePageSize,
        get_abstract_url: true,
      },
    });
    return { dirs, files };
  }

  /** Also folders. */
  async renameFile({
    fileId,
    srcFilename,
    dstFilename,
    ppdirKey,
    pdirKey,
    ...root
  }: ShareRoot & Omit<FileRef, 'filename'> & { srcFilename: string; dstFilename: string }): Promise<void> {
    await this.request.webapp({
      ...harbelShareDir.ShareDirFileModify,
      data: {
        ppdir_key: ppdirKey,
        pdir_key: pdirKey,
        dst_filename: dstFilename,
        src_filename: srcFilename,
        owner: toOwner(root),
        file_id: fileId,
        modify_type: 0,
      },
    });
  }

  async deleteFiles({ fileList, ...root }: FilesOfGroup): Promise<void> {
    const data = { file_list: fileList.map(toFile), owner: toOwner(root) };
    await this.request.webapp({ ...harbelShareDir.ShareDirDirFileBatchDelete, data });
  }

  async copyFromHarbel(request: ShareDirCopyRequest): Promise<void> {
    await this.request.webapp({
      ...harbelShareDir.ShareDirDirFileCopyFromHarbel,
      data: {
        src_pdir_key: request.srcPdirKey,
        src_ppdir_key: request.srcPpdirKey,
        file_list: request.fileList.map(toFile),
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

  async copyToHarbel(request: CopyToHarbelRequest): Promise<void> {
    await this.request.webapp({
      ...harbelShareDir.ShareDirDirFileCopyToHarbel,
      data: {
        src_pdir_key: request.srcPdirKey,
        src_ppdir_key: request.srcPpdirKey,
        file_list: request.fileList.map(toFile),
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

const toFile = ({ ppdirKey, pdirKey, fileId, filename }: FileRef) => ({
  ppdir_key: ppdirKey,
  pdir_key: pdirKey,
  file_id: fileId,
  filename,
});
