import type { Loose } from '../../../common/wire/command';
import { harbelOdOfflineDownloadClient as offline } from '../../../common/wire/harbelOdOfflineDownloadClient';
import { type FileUploadAnswer, harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { harbelSafeBox } from '../../../common/wire/harbelSafeBox';
import { createLogger } from '../../foundation/log';
import type { RequestService } from '../../foundation/request/RequestService';
import type { InstantUploadRequest } from '../model/records';
import {
  btTaskFields,
  mapLinkParseResult,
  mapOfflineTask,
  mapTorrentInfo,
  type OfflineBtSubmission,
  type OfflineLinkParseResult,
  type OfflineTaskRecord,
  type OfflineTorrentInfo,
} from '../offline/offlineRecords';

const log = createLogger('TransferApi');

export interface SafeBoxAccess {
  /** That of the open box; null while it is locked. */
  getSafeToken(): string | null;
  onSafeBoxFailure(error: unknown, safeToken: string): void;
}

interface Needs extends SafeBoxAccess {
  request: Pick<RequestService, 'webapp'>;
}

/** The service's commands for transfers. */
export class TransferApi {
  constructor(private readonly needs: Needs) {}

  /** Has the service the content already? If not, its answer grants an upload. */
  async checkInstantUpload({ safeToken, ...file }: InstantUploadRequest): Promise<Loose<FileUploadAnswer>> {
    const { request } = this.needs;
    const data = fileFields(file);
    if (safeToken === undefined) {
      const answer = await request.webapp({ ...harbelOrdiskClient.DiskFileUpload, data });
      if (answer.file_exist || !answer.check_key) logWithoutKeys(answer);
      return answer;
    }
    // The box may have been opened anew since the upload was queued.
    const safe_token = this.needs.getSafeToken() ?? safeToken;
    const answer = await request
      .webapp({ ...harbelSafeBox.SafeBoxFileUpload, data: { safe_token, safe_req: data } })
      .catch(error => {
        this.needs.onSafeBoxFailure(error, safe_token);
        throw error;
      });
    const ofFile = answer.safe_rsp ?? answer;
    logWithoutKeys(ofFile);
    return ofFile;
  }

  async parseBtTorrent(torrent: { torrentName: string; torrentHex: string }): Promise<OfflineTorrentInfo> {
    const data = { torrent_name: torrent.torrentName, torrent_data: torrent.torrentHex };
    return mapTorrentInfo(await this.needs.request.webapp({ ...offline.OdAddBtTorrentFile, data }));
  }

  /** One link, or several on a line each. All but magnet links become tasks at once. */
  async addUrlOfflineTask({ url }: { url: string }): Promise<OfflineLinkParseResult> {
    return mapLinkParseResult(await this.needs.request.webapp({ ...offline.OdAddUrlTask, data: { url } }));
  }

  async addBtOfflineTask(submission: OfflineBtSubmission): Promise<void> {
    await this.needs.request.webapp({ ...offline.OdAddBtTask, data: btTaskFields(submission) });
  }

  async fetchOfflineTaskList(): Promise<{ taskList: OfflineTaskRecord[] }> {
    const { task_list = [] } = await this.needs.request.webapp({
      ...offline.OdGetTaskList,
      data: {},
    });
    return { taskList: task_list.map(mapOfflineTask) };
  }

  async deleteOfflineTask({ taskIds }: { taskIds: string[] }): Promise<void> {
    await this.needs.request.webapp({ ...offline.OdDelTaskItem, data: { task_id: taskIds } });
  }

  async continueOfflineTask({ taskIds }: { taskIds: string[] }): Promise<void> {
    await this.needs.request.webapp({ ...offline.OdContinueTask, data: { sub_task_list: taskIds } });
  }
}

const fileFields = (file: InstantUploadRequest) => ({
  ppdir_key: file.ppdirKey,
  pdir_key: file.pdirKey,
  filename: file.fileName,
  file_sha: file.fileSha,
  file_md5: file.fileMd5,
  file_size: file.fileSize,
  file_exist_option: file.fileExistOption ?? 2,
  base_file_id: file.replacing?.key,
  base_file_version: file.replacing?.version,
  base_time: file.seenAt,
  upload_id: file.turn?.id,
  upload_turn: file.turn?.at,
  ext_info: {
    batch_id: file.extInfo.batchId,
    batch_index: file.extInfo.batchIndex,
    batch_total: file.extInfo.batchTotal,
  },
});

/** The log gets no keys, and no name: that may be one of the safe box. */
function logWithoutKeys(answer: object): void {
  const {
    check_key: _key,
    safe_token: _token,
    filename: _name,
    ...shown
  } = answer as Record<string, unknown>;
  log.info('[safebox-upload-diag]', shown);
}
