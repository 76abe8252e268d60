/** The steps of a checkpoint's files that were under way: noted down before they are done. */
export type CheckpointWork =
  | {
      kind: 'publish';
      files: CheckpointStamps;
      /** The target, once a copy into it has begun. Empty until that file is there. */
      copyIdentity?: string;
    }
  | {
      kind: 'archive';
      files: CheckpointStamps;
      /** Name of the folder that takes the files. */
      directory: string;
      directoryIdentity: string;
      /** The target that the checkpoint has become. */
      publishedStamp?: string;
      copyIdentity?: string;
    };

/** Of the data file, the block table and the header; null for one that isn't there. */
export type CheckpointStamps = [data: string | null, table: string | null, header: string | null];

/** Which local file a download task writes, kept over restarts. */
export interface DownloadTargetRecord {
  sourceFileId?: string;
  targetPath: string;
  size: number;
  blockSize: number;
  /** In lower case; empty while unknown. */
  sha: string;
  checkpointVersion: string;
  directoryIdentity?: string;
  /** Of the file that the download may replace. */
  originalStamp?: string;
  checkpointWork?: CheckpointWork;
}

/** A task's entry in the journal of targets. */
export interface DownloadTargetJournal {
  /** As it was when the task was opened. */
  readonly record?: DownloadTargetRecord;
  isOwnedByAnother(path: string): boolean;
  save(record: DownloadTargetRecord): void;
  /** The same, but kept only when the answer settles. For many tasks at once this is much quicker. */
  saveInTurn(record: DownloadTargetRecord): Promise<void>;
}
