import type { ShaStartAnswer, ShaStartInput, UploadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { ShellPage } from '../../../shell/types';
import type { UploadService } from './UploadService';

interface PageUploadsNeeds {
  /** Throws while there is none, or none any more. */
  getUploadService(): UploadService;
  /** How many connections a file gets: what the page wants, or what the membership gives. */
  resolveUploadChannelCount(wanted: number | undefined): number;
  broadcast: {
    register(taskId: string, page: ShellPage): void;
    unregister(taskId: string): void;
    broadcast(snapshot: TransferTaskSnapshot): void;
  };
  powerSave: {
    track(taskId: string, page: ShellPage): void;
    untrack(taskId: string): void;
  };
}

/** The uploads that pages have asked for, by the pages' own task ids. */
export class PageUploads {
  constructor(readonly needs: PageUploadsNeeds) {}

  async start(_page: ShellPage, _input: UploadStartInput): Promise<TransferTaskSnapshot> {
    throw new Error('Not served yet');
  }

  async startSha(_page: ShellPage, _input: ShaStartInput): Promise<ShaStartAnswer> {
    throw new Error('Not served yet');
  }

  stopSha(_taskId: string, _fileId: string): void {}

  /** The host keeps nothing of it: the page goes on with a new start. */
  pause(_taskId: string): void {}

  cancel(_taskId: string): void {}

  /** When the account ends. */
  stopAll(): void {}
}
