import type { EditTarget } from '../../common/nativeOpen';

/** The local copy of a cloud file, alone in a work folder. */
export interface WorkCopy extends EditTarget {
  /** Names the work folder. */
  uuid: string;
  localPath: string;
  /** A save of it that stayed here, before it went on beside its document. */
  formerCopyId?: string;
}

/** A work copy that an editor may have: its saves are followed. */
export interface OpenCopy {
  readonly copy: WorkCopy;
  /** The watch has ended. A save that wasn't handed over by then is found at the next start. */
  isOver: boolean;
  /** What was last handed over for upload, also where the disk was too full to note it down. */
  lastSynced?: { sha1: string; size: number };
}
