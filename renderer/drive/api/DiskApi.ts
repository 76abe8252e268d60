import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink, PackDownloadInfo } from '../../../common/downloadLink';
import { harbelClipBoard } from '../../../common/wire/harbelClipBoard';
import { harbelFileLibClient } from '../../../common/wire/harbelFileLibClient';
import { harbelOrdisk, type PackageDownloadRequest } from '../../../common/wire/harbelOrdisk';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { harbelShare } from '../../../common/wire/harbelShare';
import { mapServerError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { needed } from '../../foundation/request/needed';
import type { RequestService } from '../../foundation/request/RequestService';
import type { RecycleItem } from '../records';
import {
  type ArchiveFileList,
  type ArchiveListAnswer,
  type ArchiveSource,
  archiveSourceFields,
  type DecompressProgressAnswer,
  mapArchiveList,
  mapDecompressProgress,
  readDecompressAnswer,
} from './archives';
import { type CopyResult, mapCopyResult } from './copyResult';
import { driveCookieOf, mapDownloadLinkList, mapDriveLink } from './downloadLinks';
import {
  type BatchDirListing,
  type DirDelta,
  type DirListing,
  mapBatchListing,
  mapDirListing,
  mapIncrementalListing,
} from './listings';
import {
  type CloudPlayAnswer,
  type CloudPlayInfo,
  type DocPreviewInfo,
  mapCloudPlayInfo,
  mapDocPreview,
  type VideoPlayInfo,
} from './previews';
import { mapRecyclePage, mapRestoreResult, type RecyclePage, type RestoreResult } from './recycleBin';
import { mapShareDirListing, mapShareKeyView, type ShareDirListing, type ShareKeyView } from './shares';

const log = createLogger('DiskApi');

/** Of the two commands that serve teams as well: this is the user's own drive. */
const personalDrive = { buss_type: 1, harbel_team_info: {} };

const decompressPath = '/api/v3/decompress';

type ItemRef = Pick<DiskItem, 'key' | 'isDir'>;

export interface BatchTarget {
  items: (ItemRef & { name?: string })[];
  srcParentKey: string;
  dstParentKey: string;
}

export interface FileRef {
  fileId: string;
  parentKey: string;
  fileName?: string;
}

/** The drive's commands, one method each. Failures of a request reach the caller as they are. */
export class DiskApi {
  /** The service has called a page of a folder the last one. Then an empty page that doesn't say so is not the end, either. */
  tellsEnds = false;
  private tellsShareEnds = false;

  constructor(private readonly request: Pick<RequestService, 'webapp' | 'rest'>) {}

  async listDir(folder: {
    dirKey: string;
    dirName?: string;
    start?: number;
    count?: number;
  }): Promise<DirListing> {
    const { dirKey, dirName = '', start = 0, count = 500 } = folder;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskDirFileInfoList,
      data: {
        dir_key: dirKey,
        dir_name: dirName,
        load_type: 1,
        start,
        count,
        get_abstract_url: false,
        get_dir_detail_info: true,
      },
    });
    return mapDirListing(answer, dirKey);
  }

  async listDirByOffset(page: {
    pdirKey: string;
    dirKey: string;
    dirName?: string;
    start: number;
    count: number;
    getAbstractUrl?: boolean;
  }): Promise<BatchDirListing> {
    const { pdirKey, dirKey, dirName = '', start, count, getAbstractUrl = false } = page;
    const answer = await this.request.webapp({
      ...harbelOrdisk.DiskDirBatchList,
      data: {
        pdir_key: pdirKey,
        dir_list: [
          {
            dir_key: dirKey,
            dir_name: dirName,
            get_type: 0,
            start,
            count,
            sort_field: 1,
            reverse_order: false,
            get_abstract_url: getAbstractUrl,
            get_dir_detail_info: true,
          },
        ],
      },
    });
    return mapBatchListing(answer, dirKey, count);
  }

  /** The parent's first entries. */
  async listDirBatch({ parentKey }: { parentKey: string }): Promise<DirListing> {
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskDirFileInfoList,
      data: { dir_key: parentKey, load_type: 1, count: 500, get_abstract_url: false },
    });
    return mapDirListing(answer, parentKey);
  }

  /** From the main folder down to the folder itself. */
  async getBreadcrumb(dirKey: string): Promise<{ breadcrumb: { key: string; name: string }[] }> {
    const { items = [] } = await this.request.webapp({
      ...harbelFileLibClient.LibDirPathGet,
      data: { dir_key: dirKey },
    });
    return {
      breadcrumb: items.map(({ dir_key, dir_name = '' }) => ({ key: needed(dir_key), name: dir_name })),
    };
  }

  /** With `loadType` 1 the page after the version, with 0 what has changed since. */
  async listDirIncremental(page: {
    dirKey: string;
    dirName?: string;
    localVersion: string;
    loadType: 0 | 1;
    count?: number;
    getAbstractUrl?: boolean;
  }): Promise<DirDelta> {
    const { dirKey, dirName = '', localVersion, loadType, count = 500, getAbstractUrl = false } = page;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskDirFileInfoList,
      data: {
        dir_key: dirKey,
        dir_name: dirName,
        local_version: localVersion,
        load_type: loadType,
        count,
        get_abstract_url: getAbstractUrl,
        get_dir_detail_info: true,
      },
    });
    this.tellsEnds ||= Boolean(answer.finish_flag);
    return mapIncrementalListing(answer, dirKey);
  }

  async createDir(folder: { parentKey: string; dirName: string; ppParentKey?: string }): Promise<DiskItem> {
    const { parentKey, dirName, ppParentKey = '' } = folder;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskDirCreate,
      data: {
        ppdir_key: ppParentKey,
        pdir_key: parentKey,
        dir_name: dirName,
        file_exist_option: 2,
        create_type: 1,
      },
    });
    return {
      key: needed(answer.dir_key),
      parentKey: answer.pdir_key || parentKey,
      grandParentKey: answer.ppdir_key,
      name: answer.dir_name || dirName,
      isDir: true,
      size: 0,
      modifyTime: answer.dir_mtime ?? 0,
    };
  }

  async rename(item: {
    key: string;
    isDir: boolean;
    newName: string;
    parentKey: string;
    grandParentKey?: string;
    srcName: string;
  }): Promise<DiskItem> {
    const { key, isDir, newName, parentKey, grandParentKey = '', srcName } = item;
    const parents = { ppdir_key: grandParentKey, pdir_key: parentKey };
    if (isDir) {
      const dir = await this.request.webapp({
        ...harbelOrdiskClient.DiskDirAttrModify,
        data: { ...parents, dir_key: key, dst_dir_name: newName, src_dir_name: srcName },
      });
      return {
        key: dir.dir_key || key,
        parentKey: dir.pdir_key ?? '',
        grandParentKey: dir.ppdir_key,
        name: dir.dir_name || newName,
        isDir,
        size: 0,
        modifyTime: dir.dir_mtime ?? dir.pdir_mtime ?? 0,
      };
    }
    const file = await this.request.webapp({
      ...harbelOrdiskClient.DiskFileRename,
      data: { ...parents, file_id: key, filename: newName, src_filename: srcName },
    });
    return {
      key: file.file_id || key,
      parentKey: file.pdir_key ?? '',
      grandParentKey: file.ppdir_key,
      name: file.filename || newName,
      isDir,
      size: 0,
      modifyTime: file.file_mtime ?? 0,
    };
  }

  async move(target: BatchTarget): Promise<void> {
    const data = batchTargetFields(target, '');
    await this.request.webapp({ ...harbelOrdiskClient.DiskDirFileBatchMove, data });
  }

  async copy(target: BatchTarget): Promise<CopyResult> {
    const data = batchTargetFields(target);
    const answer = await this.request.webapp({ ...harbelOrdiskClient.DiskDirFileBatchCopy, data });
    return mapCopyResult(answer, target.dstParentKey);
  }

  async remove({
    items,
  }: {
    items: (ItemRef & Pick<DiskItem, 'parentKey' | 'grandParentKey'> & { name?: string })[];
  }): Promise<void> {
    const [dirs, files] = split(items);
    const parentsOf = ({ grandParentKey = '', parentKey }: (typeof items)[number]) => ({
      ppdir_key: grandParentKey,
      pdir_key: parentKey,
    });
    await this.request.webapp({
      ...harbelOrdiskClient.DiskDirFileBatchDeleteEx,
      extReqHead: personalDrive,
      data: {
        dir_list: dirs.map(dir => ({ ...parentsOf(dir), dir_key: dir.key, dir_name: dir.name ?? '' })),
        file_list: files.map(file => ({ ...parentsOf(file), file_id: file.key, filename: file.name ?? '' })),
      },
    });
  }

  async listRecycle(
    page: {
      start?: number;
      count?: number;
      sortField?: number;
      sortReverse?: boolean;
      getAbstractUrl?: boolean;
    } = {},
  ): Promise<RecyclePage> {
    const { start = 0, count = 50, sortField = 2, sortReverse = false, getAbstractUrl = false } = page;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskRecycleList,
      extReqHead: personalDrive,
      data: {
        start,
        count,
        sort_field: sortField,
        reverse_order: sortReverse,
        get_abstract_url: getAbstractUrl,
      },
    });
    return mapRecyclePage(answer);
  }

  /** All items go into one folder: that of the first item that knows its own. */
  async restoreRecycle({
    items,
  }: {
    items: (ItemRef & Partial<Pick<RecycleItem, 'recycleKey' | 'name' | 'srcParentKey'>>)[];
  }): Promise<RestoreResult> {
    const [dirs, files] = split(items);
    const target = items.find(item => item.srcParentKey)?.srcParentKey;
    if (items.length && !target) {
      log.warn(
        '[DiskApi.restoreRecycle] 所有还原项 srcParentKey 缺失，dst_pdir_key 未传，文件可能被还原到根目录',
        items.length,
      );
    }
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskRecycleDirFileBatchRestore,
      data: {
        ...(dirs.length && {
          dir_list: dirs.map(({ key, recycleKey, name = '' }) => ({
            recycle_dir_key: recycleKey || key,
            recycle_dir_name: name,
          })),
        }),
        ...(files.length && {
          file_list: files.map(({ key, recycleKey, name = '' }) => ({
            recycle_file_id: recycleKey || key,
            recycle_filename: name,
          })),
        }),
        ...(target && { dst_pdir_key: target }),
      },
    });
    return mapRestoreResult(answer);
  }

  async clearRecycle({ items }: { items: ItemRef[] }): Promise<void> {
    const [dirs, files] = split(items);
    await this.request.webapp({
      ...harbelOrdiskClient.DiskRecycleDirFileClear,
      data: {
        dir_list: dirs.map(({ key }) => ({ dir_key: key })),
        file_list: files.map(({ key }) => ({ file_id: key })),
      },
    });
  }

  /** What was deleted later than that stays. The service may need long for a bin of thousands. */
  async clearAllRecycle(seenUntil: number): Promise<void> {
    const data = { base_time: seenUntil };
    await this.request.webapp({ ...harbelOrdiskClient.DiskRecycleClear, data, timeoutMs: 60_000 });
  }

  async getDownloadInfo({ files }: { files: FileRef[] }): Promise<{ fileList: DownloadLink[] }> {
    const { file_list = [] } = await this.request.webapp({
      ...harbelOrdiskClient.DiskFileBatchDownload,
      data: { file_list: files.map(fileFields), download_type: 0 },
    });
    return { fileList: file_list.map(mapDriveLink) };
  }

  async getPackDownloadInfo({
    items,
    zipFileName = translate('打包下载'),
  }: {
    items: Pick<DiskItem, 'key' | 'isDir' | 'name' | 'parentKey'>[];
    zipFileName?: string;
  }): Promise<PackDownloadInfo> {
    const folders = new Map<string, PackageDownloadRequest['pdir_list'][number]>();
    for (const { key, isDir, name, parentKey } of items) {
      const folder = folders.get(parentKey) ?? { pdir_key: parentKey, dir_list: [], file_list: [] };
      folders.set(parentKey, folder);
      if (isDir) folder.dir_list.push({ dir_key: key, dir_name: name });
      else folder.file_list.push({ file_id: key, filename: name });
    }
    const encodedName = encodeURIComponent(zipFileName);
    const answer = await this.request.webapp({
      ...harbelOrdisk.DiskFilePackageDownload,
      data: { pdir_list: [...folders.values()], zip_filename: encodedName },
    });
    return {
      downloadUrl: answer.https_download_url || answer.download_url || '',
      cookie: driveCookieOf(answer),
      zipFileName: answer.zip_filename || encodedName,
    };
  }

  async shareDirBatchDownload(ask: {
    files: FileRef[];
    owner: { shareRootDirUin: string; shareRootDirKey: string };
    downloadType?: number;
  }): Promise<{ fileList: DownloadLink[] }> {
    const { files, owner, downloadType = 0 } = ask;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.ShareDirFileBatchDownload,
      data: {
        file_list: files.map(fileFields),
        download_type: downloadType,
        owner: { share_root_dir_uin: owner.shareRootDirUin, share_root_dir_key: owner.shareRootDirKey },
      },
    });
    return mapDownloadLinkList(answer);
  }

  async shareBatchDownload(ask: {
    files: FileRef[];
    context: { fileOwner: string; pwd: string; shareKey: string };
    downloadType?: number;
  }): Promise<{ fileList: DownloadLink[] }> {
    const { files, context, downloadType = 0 } = ask;
    const answer = await this.request.webapp({
      ...harbelShare.HarbelShareBatchDownload,
      data: {
        file_list: files.map(({ fileId, parentKey, fileName = '' }) => ({
          file_id: fileId,
          pdir_key: parentKey,
          file_name: fileName,
        })),
        download_type: downloadType,
        file_owner: context.fileOwner,
        pwd: context.pwd,
        share_key: context.shareKey,
      },
    });
    return mapDownloadLinkList(answer);
  }

  async clipBoardView({ transKey }: { transKey: string }): Promise<ShareKeyView> {
    const answer = await this.request.webapp({
      ...harbelClipBoard.ClipBoardView,
      data: { trans_key: transKey },
    });
    return mapShareKeyView(answer);
  }

  async shareDirList(page: {
    dirKey: string;
    dirName: string;
    start: number;
    count: number;
    shareKey: string;
  }): Promise<ShareDirListing> {
    const { dirKey, dirName, start, count, shareKey } = page;
    const answer = await this.request.webapp({
      ...harbelShare.HarbelShareDirList,
      data: {
        dir_key: dirKey,
        dir_name: dirName,
        start,
        count,
        get_abstract_url: false,
        share_key: shareKey,
      },
    });
    this.tellsShareEnds ||= Boolean(answer.finish_flag);
    const listing = mapShareDirListing(answer, dirKey);
    return { ...listing, hasMore: listing.hasMore && (listing.count > 0 || this.tellsShareEnds) };
  }

  async getDocPreview(file: {
    fileId: string;
    pdirKey: string;
    fileName?: string;
    fileType?: number;
    resultType?: number;
  }): Promise<DocPreviewInfo> {
    const { fileId, pdirKey, fileName = '', fileType = 3, resultType = 1 } = file;
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskFileDocDownloadAbs,
      data: {
        file_type: fileType,
        pdir_key: pdirKey,
        file_id: fileId,
        filename: fileName,
        result_type: resultType,
      },
    });
    return mapDocPreview(answer);
  }

  async getVideoPlay({ fileId, fileName }: { fileId: string; fileName?: string }): Promise<VideoPlayInfo> {
    const { FileItem_items = [] } = await this.request.webapp({
      ...harbelOrdiskClient.DiskFileBatchDownload,
      data: { file_list: [fileFields({ fileId, parentKey: '', fileName })], download_type: 2 },
    });
    const { play_url = '', duration, format } = FileItem_items[0] ?? {};
    return { playUrl: play_url, duration, format };
  }

  async getCloudPlayInfo(file: {
    pdirKey: string;
    fileId: string;
    fileOwner: number;
    getOriginPlayInfo?: boolean;
    getHdVideoExists?: boolean;
    getHdPlayInfo?: boolean;
    needToTranscode?: boolean;
  }): Promise<CloudPlayInfo> {
    const { retcode, msg, result } = await this.post<CloudPlayAnswer>('/api/v3/transcode/cloud_play_apply', {
      pdir_key: file.pdirKey,
      file_id: file.fileId,
      file_owner: file.fileOwner,
      get_origin_play_info: file.getOriginPlayInfo ?? true,
      get_hd_video_exists: file.getHdVideoExists ?? true,
      get_hd_play_info: file.getHdPlayInfo ?? true,
      need_to_transcode: file.needToTranscode ?? true,
    });
    const info = mapCloudPlayInfo(result);
    const { originVideoPlayInfo, hdVideoExists } = info;
    // Not the whole answer: it holds cookies.
    const exists = { origin: Boolean(originVideoPlayInfo), hd: hdVideoExists };
    log.info('[DiskApi.getCloudPlayInfo] 响应:', { retcode, msg, exists });
    if (retcode !== 0) throw new Error(mapServerError(retcode, msg).message);
    return info;
  }

  async openValdrenDoc(file: {
    pdirKey: string;
    fileId: string;
  }): Promise<{ httpsOpenUrl: string; httpsDocUrl: string }> {
    const answer = await this.request.webapp({
      ...harbelOrdiskClient.DiskValdrenDocsOpen,
      data: { pdir_key: file.pdirKey, file_id: file.fileId },
    });
    return {
      httpsOpenUrl: answer.https_open_url || answer.http_open_url || '',
      httpsDocUrl: answer.https_doc_url || answer.http_doc_url || '',
    };
  }

  async getCompressFileList(
    archive: ArchiveSource & { pdirKey: string; fileId: string; fileOwner?: string },
  ): Promise<ArchiveFileList> {
    const { pdirKey, fileId, fileOwner } = archive;
    const answer = await this.postDecompressApi('list', {
      ...archiveSourceFields(archive),
      dir_key: pdirKey,
      file_id: fileId,
      ...(fileOwner && { file_owner: fileOwner }),
    });
    return mapArchiveList(answer as ArchiveListAnswer);
  }

  async decompressFile(
    archive: ArchiveSource & {
      srcFileId: string;
      srcPdirKey: string;
      dstPdirKey: string;
      dstPPdirKey: string;
      uploadAll: boolean;
      /** Paths inside the archive. */
      list?: string[];
      password?: string;
    },
  ): Promise<{ taskId: string }> {
    const { uploadAll, list = [], password } = archive;
    const answer = await this.postDecompressApi('', {
      ...archiveSourceFields(archive),
      file_id: archive.srcFileId,
      src_parent_key: archive.srcPdirKey,
      parent_key: archive.dstPdirKey,
      grandparent_key: archive.dstPPdirKey,
      upload_all: uploadAll,
      ...(!uploadAll && list.length > 0 && { list }),
      ...(password && { password }),
    });
    const { task } = answer as { task?: { decompress_task_id?: string } };
    return { taskId: task?.decompress_task_id ?? '' };
  }

  async cancelDecompress({ taskId }: { taskId: string }): Promise<void> {
    await this.postDecompressApi('cancel', { task_id: taskId });
  }

  async queryDecompressProgress({ taskId }: { taskId: string }): Promise<DecompressProgressAnswer> {
    return mapDecompressProgress(await this.postDecompressApi('progress', { task_id: taskId }));
  }

  private async postDecompressApi(subPath: string, body: object): Promise<object> {
    const url = subPath ? `${decompressPath}/${subPath}` : decompressPath;
    // Begun a second time, it would bring every file twice.
    const isOnce = !subPath;
    const isChange = isOnce || subPath === 'cancel';
    return readDecompressAnswer(await this.post(url, body, { isChange, isOnce }), url);
  }

  private post<Answer>(
    url: string,
    body: object,
    { isChange = false, isOnce = false } = {},
  ): Promise<Answer> {
    return this.request.rest<Answer>({ method: 'POST', url, body, isChange, isOnce });
  }
}

const split = <Item extends ItemRef>(items: readonly Item[]): [dirs: Item[], files: Item[]] => [
  items.filter(item => item.isDir),
  items.filter(item => !item.isDir),
];

const fileFields = ({ fileId, parentKey, fileName = '' }: FileRef) => ({
  file_id: fileId,
  pdir_key: parentKey,
  filename: fileName,
});

function batchTargetFields({ items, srcParentKey, dstParentKey }: BatchTarget, withoutName?: string) {
  const [dirs, files] = split(items);
  return {
    src_ppdir_key: '',
    src_pdir_key: srcParentKey,
    dir_list: dirs.map(({ key, name = withoutName }) => ({ dir_key: key, dir_name: name })),
    file_list: files.map(({ key, name = withoutName }) => ({ file_id: key, filename: name })),
    dst_ppdir_key: '',
    dst_pdir_key: dstParentKey,
    file_exist_option: 2,
  };
}
