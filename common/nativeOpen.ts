import type { FailureReason } from './hostFailure';

/** The cloud file that an edited copy goes back to. */
export interface EditTarget {
  fileId: string;
  fileName: string;
  /** Keys of the folder and of the folder above it. The latter may be empty. */
  pdirKey: string;
  ppdirKey: string;
}

/** A cloud file or folder after this client has renamed or moved it. */
export interface PlacedItem {
  key: string;
  name: string;
  isDir: boolean;
  parentKey: string;
}

export type EditSource = 'drive' | 'safe-box';

/** A cloud file to open in a local application, with what its download needs. */
export interface NativeOpenTarget extends EditTarget {
  /** SHA-1 of the cloud content; may be empty. */
  fileSha1: string;
  /** That of the cloud file with this content, if the service tells it. */
  fileVersion?: number;
  source?: EditSource;
  fileSize: number;
  downloadUrl: string;
  downloadIp?: string;
  cookie?: string;
  speedLimit?: number;
  channelCount?: number;
  blockSize?: number;
}

export interface NativeOpenStatus {
  fileId: string;
  status: 'downloading' | 'opening' | 'watching' | 'uploading' | 'cancelled' | 'error';
  /** 0 to 100, while downloading. */
  progress?: number;
  fileName?: string;
  /** In Chinese, or the system's own words. */
  error?: string;
  /** For people; nothing where only the system has words. */
  failure?: FailureReason;
  errorCode?: number;
}

/** A saved edit, frozen as a snapshot that a page uploads. */
export interface NativeEditChange extends EditTarget {
  backupPath: string;
  localCopyId?: string;
  /** It belonged to this cloud file until now. */
  formerFileId?: string;
  /** An earlier snapshot that was for another place or file: its failed upload leaves the list. */
  formerCopyId?: string;
}

/** How the service knows a question for a saved edit: the upload that makes the file, and which of its questions this is. */
export interface EditTurn {
  id: string;
  at: number;
}

/** For the file beside in which a save is to go on: the same one each time, also after a kill, so that there is only one. */
export const besideTurn = ({ id, at }: EditTurn): EditTurn => ({ id: `${id}+`, at });

/** The next question for a saved edit. */
export interface NextTurn {
  turn: EditTurn;
  /** The cloud file beside which the edit is to get one of its own; it has none yet. */
  besideOf?: string;
  /** The version of the cloud file that the edit continues. */
  fileVersion?: number;
  /** As long as no version is known: what the cloud file held when it was opened, and what it has got from here. */
  knownSha1s: string[];
}

/** A cloud file beside the one that was opened, with what it holds at first. */
export interface FileBeside extends Pick<EditTarget, 'fileId' | 'fileName'> {
  fileSha1: string;
  fileVersion?: number;
}

/** A local copy that was kept because its cloud file is gone or has changed, or that never had one. */
export interface RetainedEditCopy {
  /** `work:` or `snapshot:` and a copy id, or `beside:`, a copy id, `:` and the name of another file in its folder. */
  id: string;
  fileName: string;
  retainedAt: number;
}

/** The local copy behind a failed upload of an edit. */
export interface NativeEditTaskCopy {
  id: string;
  /** The copy of a newer save that the next try would send. */
  latestId?: string;
  target: EditTarget;
}
