import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { localFolderOf } from '../model/localPaths';
import type { RestoredDownload } from '../model/records';

/** A start goes on with the local file of an earlier one, which may be of another run of the client. */
export function withEarlierTarget(
  input: DownloadStartInput,
  context?: DownloadStartInput,
  restored?: RestoredDownload,
): DownloadStartInput {
  const earlier = [input, context, restored].find(source => source?.resumeLocalFilePath);
  return {
    ...input,
    savePath: input.savePath ?? context?.savePath,
    resumeLocalFilePath: earlier?.resumeLocalFilePath,
    downloadOverwriteIdentity: earlier?.downloadOverwriteIdentity,
    downloadCheckpointVersion: earlier?.downloadCheckpointVersion,
  };
}

/** What the next start needs to know of this one. */
export function withAssignedTarget(
  input: DownloadStartInput,
  started: TransferTaskSnapshot,
  isWindows: boolean,
): DownloadStartInput {
  const { localFilePath, downloadTargetAssigned } = started;
  if (!localFilePath) return input;
  const context = {
    ...input,
    savePath: input.savePath ?? (localFolderOf(localFilePath, isWindows) || undefined),
  };
  if (!downloadTargetAssigned) return context;
  const { downloadOverwriteIdentity, downloadCheckpointVersion } = started;
  return {
    ...context,
    resumeLocalFilePath: localFilePath,
    downloadOverwriteIdentity,
    downloadCheckpointVersion,
  };
}
