import { command, commandsOf } from './command';
import type { FileUploadAnswer, FileUploadRequest } from './harbelOrdiskClient';

/** Files behind a password of their own. */
export const harbelSafeBox = commandsOf('harbelSafeBox', {
  SafeBoxFileUpload: command<
    { safe_token: string; safe_req: FileUploadRequest },
    FileUploadAnswer & { safe_rsp?: FileUploadAnswer }
  >(28415),
});
