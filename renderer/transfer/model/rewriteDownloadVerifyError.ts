import type { TransferTaskSnapshot } from '../../../common/transferTask';

/** What the host says of a failed download, in the language of the page. */
export declare function rewriteDownloadVerifyError(snapshot: TransferTaskSnapshot): TransferTaskSnapshot;
