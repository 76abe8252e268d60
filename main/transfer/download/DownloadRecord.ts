import type { BigIntStats } from 'node:fs';
import type { DownloadInfo } from '../../../common/transferInputs';
import type { FileContent, FileMark } from '../../../engine';
import type { EngineEventCallback } from '../TransferEngineEvent';
import type { DownloadTargetJournal, DownloadTargetRecord } from './targetRecords';

/** With every field that a start may leave out. */
export type FullDownloadInfo = Required<DownloadInfo>;

export interface CheckpointFile {
  filePath: string;
  version: BigIntStats;
}

/** The data file, the block table and the header, looked at. */
export interface CheckpointInspection {
  files: [data: CheckpointFile, table: CheckpointFile, header: CheckpointFile];
  state: 'resume' | 'complete' | 'empty';
}

/** Where a download goes, and what it can go on from later. */
export interface AssignedTarget {
  filename: string;
  targetPath: string;
  downloadCheckpointVersion: string;
}

/** One account's task. */
export interface DownloadOwner {
  fileId: string;
  uin: number;
}

/** What a free name is looked for by. */
export interface TargetWish {
  directory: string;
  name: string;
  allowOverwrite: boolean;
  /** Whose own targets are not in the way. */
  owner?: DownloadOwner;
  /** A file of so many bytes may be what is wanted. Whoever gets its name looks into it. */
  welcomeSize?: number;
  /** Names that the task has found taken. */
  avoided?: readonly string[];
}

/** The place that a download was given before: it may only go on there. */
export interface RecordedDestination {
  target: DownloadTargetRecord;
  journal: DownloadTargetJournal;
  allowRestart: boolean;
}

/**
 * A download from its creation to its one terminal event.
 *
 * | state         | which fields say so                                     | who goes on with it                      |
 * | ------------- | ------------------------------------------------------- | ---------------------------------------- |
 * | being created | `pendingCreate`; `creatingNative` while the engine does | `NativeTasks`                            |
 * |               | its part                                                |                                          |
 * | created       | `nativeTaskId`                                          | `DownloadService.startDownload`          |
 * | transferring  | `nativeTaskId` and `startRequested`                     | the engine; `EngineReports` hears of it  |
 * | stalled       | `stallRecovery`                                         | `StallRecovery`: restarts it or fails it |
 * | being checked | `verifyingFile`; `localPublication` while a complete    | `DownloadVerifier`: ends it              |
 * |               | checkpoint becomes the target                           |                                          |
 * | paused        | `paused`; `nativeStopping` until the engine has let go  | `DownloadService.resumeDownload`         |
 */
export interface DownloadRecord extends DownloadOwner {
  // who wants what
  callback: EngineEventCallback;
  createParams: { savePath: string; downloadInfo: FullDownloadInfo };
  targetPath: string;
  allowOverwrite: boolean;
  /** Both are of the file that may be replaced; the second one stays the same when the file gets another name. */
  downloadOverwriteIdentity?: string;
  originalStamp?: string;

  // the engine's task
  nativeKey: string;
  nativeTaskId?: number;
  /** Running, until it is settled. */
  pendingCreate?: Promise<boolean>;
  creatingNative: boolean;
  /** Until the stop is confirmed. */
  nativeStopping?: Promise<boolean>;
  startRequested: boolean;
  paused: boolean;
  autoRecreateCount: number;

  // target and checkpoint
  /** What its name was found by. */
  wish: TargetWish;
  onMoved?(target: AssignedTarget): void;
  /** Notes down that the download is at another place now. */
  noteTarget(targetPath: string): void;
  reuseTarget: boolean;
  keepCheckpoint: boolean;
  requireExistingCheckpoint: boolean;
  recordedDestination?: RecordedDestination;
  checkpointToDiscard?: CheckpointFile[];
  /** Before that, no file may be touched: nobody would know whose it is. */
  targetSaved?: Promise<void>;
  saveTargetAfterCleanup?: () => void;
  resumeCheckpoint?: CheckpointInspection;
  completeCheckpoint?: CheckpointInspection;
  reconcileExisting: boolean;
  guardedOverwrite: boolean;
  /** Where the engine has kept the file that was replaced. */
  recoveryPath?: string;
  /** What the engine has placed at the target, until it is checked. */
  placedFile?: FileMark | Promise<FileMark | undefined>;
  /** What the engine has read back while it wrote. */
  readBack?: FileContent;
  /** A checkpoint is becoming the target: its end counts as the confirmation of a stop. */
  localPublication?: Promise<boolean>;
  verifyingFile?: AbortController;

  // network
  httpDiagnostics?: DownloadHttpDiagnostics;
  responseEtag?: string;
  lastDownloadIp?: string;
  /** In milliseconds since the epoch. */
  firstByteFrom?: number;
  firstByteMs?: number;
  smallFirstByteAt?: number;
  smallBodyFinishedAt?: number;

  // stalls
  watchdog?: { dispose(): void };
  stallRecovery?: AbortController;
  stallRecoveryBurstCount: number;
  stallRecoveryTotalCount: number;
  stallRecoveryBaseBytes?: number;
  lastDownloadedBytes: number;
}

/** How the requests of one start went. */
export interface DownloadHttpDiagnostics {
  attempt: number;
  settledGets: number;
  anomalousGets: number;
  /** The first few that were not as they should be. */
  samples: GetRecord[];
  lastGet?: GetRecord;
}

export interface GetRecord {
  requestId: number;
  route?: string;
  fellBackToPageHost: boolean;
  statusCode: number;
  received: number;
  issues: string[];
  [detail: string]: unknown;
}
