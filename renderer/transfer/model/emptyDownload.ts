import type { TransferTaskSnapshot } from '../../../common/transferTask';

/** A download of which nothing is here. */
export const emptyDownload = (
  id: string,
  status: TransferTaskSnapshot['status'],
  { name = id, totalBytes = 0 } = {},
): TransferTaskSnapshot => ({
  id,
  kind: 'normal',
  direction: 'download',
  name,
  totalBytes,
  loadedBytes: 0,
  status,
  errorMessage: null,
  createdAt: Date.now(),
});
