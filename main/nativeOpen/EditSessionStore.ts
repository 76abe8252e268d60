import type { EditSource, EditTarget } from '../../common/nativeOpen';
import type { FileVersion } from './fileVersion';

/** What belongs to a work folder: the cloud file, and how much of its copy is known. */
export interface EditSessionRecord extends EditTarget {
  /** Name of the work file. */
  localName: string;
  source?: EditSource;
  /** Of the content last handed over for upload, at first of the cloud's. */
  baselineSha1?: string;
  /** The work file when it was last known to be the baseline. */
  version: FileVersion | null;
  retiredAt?: number;
  /** The snapshot that a retired copy keeps. */
  retainedBackupId?: string;
}

export interface EditSession extends EditSessionRecord {
  uuid: string;
  /** The work file. */
  localPath: string;
}

export interface EditStoreNeeds {
  /** In lower-case hex, and off the event loop. */
  sha1OfFile(file: string): Promise<string>;
}

/** Remembers, one small file a work folder, to which cloud file the edited copy in it belongs. */
export class EditSessionStore {
  constructor(
    readonly rootDir: string,
    readonly needs: EditStoreNeeds,
  ) {}

  /** Only a folder directly in the root has one. */
  uuidOf(_folder: string): string | undefined {
    throw new Error('Not built yet');
  }

  read(_uuid: string | undefined): EditSessionRecord | undefined {
    throw new Error('Not built yet');
  }

  /**
   * Keeps what is known of the copy: its source, its baseline, and without a version that, too. Writes nothing for a
   * retired copy. Throws when it can't be written: no edit of such a copy could be sent.
   */
  save(
    _uuid: string,
    _fields: Omit<EditSessionRecord, 'version' | 'retiredAt' | 'retainedBackupId'>,
    _version?: FileVersion | null,
  ): void {
    throw new Error('Not built yet');
  }

  /** Copies that aren't retired and whose file is there. */
  list(): EditSession[] {
    throw new Error('Not built yet');
  }

  remove(_uuid: string): void {
    throw new Error('Not built yet');
  }

  /** The work file holds something that has never been handed over for upload. */
  async hasUnsentEdit(_folder: string, _file: string): Promise<boolean> {
    throw new Error('Not built yet');
  }
}
