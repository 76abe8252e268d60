import type { DiskItem } from '../../../common/diskItem';
import type { FailureReason } from '../../../common/hostFailure';
import type { EditTarget, EditTurn } from '../../../common/nativeOpen';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { FailureDiag, TransferTaskSnapshot } from '../../../common/transferTask';
import type { DownloadItem, DownloadSource } from '../../drive/services/DiskDownloadService';

export type TransferDirection = 'upload' | 'download';

// --- uploads

/** A file of the drive as somebody has seen it; with an empty key, nothing was there. */
export type SeenFile = Pick<DiskItem, 'key' | 'version' | 'modifyTime'>;

/** What a page wants to have uploaded, and where to. */
export interface UploadIntent {
  /** Local files and folders; without any the person chooses. */
  filePaths?: string[];
  pdirKey: string;
  ppdirKey: string;
  /** The target folder as it is shown; for an edited file its name in the cloud. */
  targetPath: string;
  /** 1 replaces a file of the same name, 2 leaves it to the service. */
  fileExistOption?: 1 | 2;
  /** By name, the files that it replaces. */
  seen?: Record<string, SeenFile>;
  /** When its user was shown what is there, if that is earlier than the choice. Both by the service's clock. */
  seenAt?: number;
  /** Of uploads that replace one file the last stays. */
  chosenAt?: number;
  safeToken?: string;
  imageOnly?: boolean;
  origin?: string;
  /** The album that chosen photos join once they are in the drive. What lies in chosen folders joins none. */
  albumId?: number;
  nativeEditFileId?: string;
  nativeEditLocalCopyId?: string;
  /** The stored intent has lost its token. */
  wasSafeBox?: boolean;
}

/** A cloud folder, found or made for an upload. */
export interface UploadTarget {
  pdirKey: string;
  ppdirKey: string;
  /** Of its entry among the folders that this page has made. */
  cacheKey?: string;
}

/** A folder that an intake has made, with the intake's `dirBatchId`. */
export type MadeFolder = Pick<UploadTarget, 'pdirKey' | 'ppdirKey'> & { dirBatchId?: string };

/** What stays with an upload task as long as it can be tried again. */
export interface UploadContext {
  input: UploadIntent;
  /** Empty for an empty folder. */
  filePath: string;
  /** Folders below the target, with "/" between them. */
  relDir?: string;
  /** Tasks of one intake share the folders that they make. */
  dirBatchId?: string;
  scanFailed?: true;
  /** A link to a folder: it may lead anywhere, so only its own retry follows it. */
  isFolderLink?: boolean;
  /** Nobody has said yet what becomes of its name if that is taken. */
  isUnchecked?: true;
  /** Some of what lies in it may have tasks of its own. */
  partlyRead?: true;
  emptyDirOnly?: true;
  fileSize?: number;
  fileSha?: string;
  fileShaList?: string[];
  /** The hashes hold as long as the file bears it. */
  fileMark?: string;
  /** What its user has seen in its place: it may replace nothing else. */
  replacing?: SeenFile;
  /** The other file that its row speaks of: it lies where `replacing` was, and the next retry may replace it. */
  found?: SeenFile;
  /** The cloud file's version once it has this content. It is no new one when the file had the same before. */
  madeVersion?: number;
  /** The name by which the service knows the upload, and the time of the last question about it. */
  turn?: EditTurn;
  nativeEditRetryBackup?: string;
  nativeEditRetryCopyId?: string;
}

/**
 * One file for the upload scheduler. Its `fileExistOption` is what was asked for at first and decides nothing: what the
 * upload may replace is told by its `UploadContext`.
 */
export interface UploadTaskInput extends Omit<UploadIntent, 'filePaths' | 'seen'> {
  taskId: string;
  filePath: string;
  displayName: string;
  fileName: string;
  relDir?: string;
  dirBatchId?: string;
  fileSize?: number;
  createdAt: number;
  /** A task that the last quit has cut off sends the same content or none. */
  expectedSourceSha?: string;
}

/** What a question tells of the place that its file is for. */
export interface UploadQuestion {
  fileExistOption?: 1 | 2;
  replacing?: Pick<SeenFile, 'key' | 'version'>;
  /** By the clock of the service: what lay there then may be replaced. */
  seenAt?: number;
  turn?: UploadContext['turn'];
}

export type SendQuestion = (question: UploadQuestion) => Promise<InstantUploadResult>;

export interface InstantUploadRequest extends UploadQuestion {
  ppdirKey: string;
  pdirKey: string;
  fileName: string;
  fileSize: number;
  fileSha: string;
  fileMd5: string;
  extInfo: { batchId: string; batchIndex: number; batchTotal: number };
  safeToken?: string;
}

/** How what somebody saves in an opened document goes back to the drive. */
export interface EditSaves {
  /** Nothing when the save can't go to its cloud file any more. */
  nextQuestion(target: EditTarget, copyId: string): Promise<UploadQuestion | undefined>;
  /**
   * Others have saved in the cloud file: the save goes on beside it as another upload, and this one fails as canceled.
   * Answers only when the cloud file has gone.
   */
  goOnBeside(target: EditTarget, copyId: string, turn: EditTurn): Promise<undefined>;
  /** Ends when each save goes to where this client has renamed or moved its document, also with a late answer. */
  settleMoves(): Promise<void>;
  /** The cloud file has got the save, and this version by it. */
  noteSent(copyId: string, fileVersion: number): void;
}

/** The content is in the cloud already, or the service grants an upload. */
export interface InstantUploadResult {
  instantSuccess: boolean;
  fileKey?: string;
  uploadToken?: string;
  serverName?: string;
  serverPort?: number;
  httpsServerName?: string;
  httpsServerPort?: number;
  insideUploadIp?: string;
  outsideUploadIp?: string;
  channelCount?: number;
  uploadSpeed?: number;
  uploadExtInfo?: string;
  uploadFlowFlag?: number;
  flowFileSize?: number;
  pdirMtime?: number;
  fileId?: string;
  fileCtime?: number;
  fileMtime?: number;
  fileVersion?: number;
  filename?: string;
  libId?: number;
  remainSpace?: number;
  remainFlowSize?: number;
  couponCount?: number;
}

export interface UploadParams {
  target: UploadTarget;
  fileSha: string;
  fileShaList: string[];
  fileSize: number;
  videoInfo: Record<string, unknown>;
  instantResult: InstantUploadResult;
}

export interface UploadPrepareResult {
  instantSuccess: boolean;
  fileSize: number;
  completedSnapshot?: TransferTaskSnapshot;
  uploadParams?: UploadParams;
}

/** Whether the step of the task still counts: asked after each wait. */
export type IsCurrentStep = () => boolean;

/** Before its first question to the service, a preparation gives its local slot to the next task. */
export interface NetworkPhaseGate {
  enterNetworkPhase(): Promise<void>;
}

export interface UploadConflict {
  fileName: string;
  isDir: boolean;
  /** The file that is there. */
  seen?: SeenFile;
  /** A folder is to be uploaded, and this is a file: neither can take the place of the other. */
  isBlocked?: boolean;
}

export interface ConflictCheckResult {
  hasConflict: boolean;
  conflicts: UploadConflict[];
  nonConflicts: string[];
}

// --- downloads

export type PackItem = DownloadItem;

/** One file, folder or package for the download scheduler. Kept over restarts under these names. */
export interface DownloadTaskInput {
  taskId: string;
  item: DiskItem;
  source?: DownloadSource;
  savePath?: string;
  overwrite?: boolean;
  parentTaskId?: string;
  createdAt: number;
  packItems?: PackItem[];
  origin?: string;
}

export interface AddTaskOptions {
  continueWhilePaused?: boolean;
  replayChildren?: boolean;
  /** True when the first link is there, false when it can't be had, nothing when nobody asks any more. */
  onInitialLink?: (isReady: boolean | undefined) => void;
  legacyZipInput?: DownloadStartInput;
}

/** Where a download of an earlier run has left off. */
export interface RestoredDownload {
  resumeLocalFilePath?: string;
  downloadOverwriteIdentity?: string;
  downloadCheckpointVersion?: string;
  paused: boolean;
}

// --- what the service tells the page

interface UploadOutcome {
  taskId: string;
  pdirKey: string;
  ppdirKey: string;
  fileName: string;
  fileSize: number;
}

export interface UploadCompletedEvent extends UploadOutcome {
  fileId?: string;
  fileMtime?: number;
  fileCtime?: number;
  /** Not `fileName` where that was taken. */
  cloudName?: string;
  transferMode: 'normal' | 'instant';
  isSafeBox?: boolean;
  albumId?: number;
}

export interface UploadFailedEvent extends UploadOutcome {
  stage?: string;
  errorCode?: number;
  errorReason?: string;
  errorMessage?: string;
  failure?: FailureReason;
  failureDiag?: FailureDiag;
  transferMode?: string;
}

export interface DownloadCompletedEvent {
  taskId: string;
  fileName: string;
  localFilePath?: string;
  fileSize: number;
  isDir?: boolean;
  ttfbMs?: number;
}

export interface DownloadFailedEvent {
  taskId: string;
  fileName: string;
  fileSize: number;
  errorCode?: number;
  errorReason?: string;
  errorMessage?: string;
  failure?: FailureReason;
  stage: string;
  isDir?: boolean;
  failureDiag?: FailureDiag;
  ttfbMs?: number;
}

export interface OfflineTaskCompletedEvent {
  taskId: string;
  taskName: string;
  /** The folder that it was saved in. */
  dirKey?: string;
}

/** One notice for all transfers that ended together. */
export interface TransferBatchNotice {
  count: number;
  /** That of the first file, or of the folder that was chosen with it. */
  fileName: string;
  /** All of it lay in this one folder. */
  isFolder?: true;
  localFilePath?: string;
  failedCount?: number;
  errorMessage?: string;
}
