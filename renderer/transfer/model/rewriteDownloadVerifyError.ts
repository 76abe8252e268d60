import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';

const unverified = '下载文件校验失败。';
const changedMeanwhile = '校验期间目标文件已变更。文件已保留在 ';
const originalKept = '。原文件已保留在 ';

/** What the host says of a failed download, in the language of the page. */
export function rewriteDownloadVerifyError(snapshot: TransferTaskSnapshot): TransferTaskSnapshot {
  const { direction, status, errorMessage } = snapshot;
  if (direction !== 'download' || status !== 'failed') return snapshot;
  const message = messageOf(snapshot);
  return message === errorMessage ? snapshot : { ...snapshot, errorMessage: message };
}

function messageOf({ errorMessage, retainedInvalidOutputPath: path }: TransferTaskSnapshot): string | null {
  if (path) {
    const reason = translate('未能删除校验失败的文件。文件已保留在 {{path}}', { path });
    return translate('下载文件校验失败。{{reason}}', { reason });
  }
  if (!errorMessage?.startsWith(unverified)) return errorMessage && translateRuntimeText(errorMessage);
  const [cause = '', keptAt] = errorMessage.slice(unverified.length).split(originalKept);
  const why = reasonOf(cause);
  const reason = keptAt
    ? translate('{{reason}}。原文件已保留在 {{path}}', { reason: why, path: keptAt })
    : why;
  return translate('下载文件校验失败。{{reason}}', { reason });
}

const reasonOf = (cause: string): string =>
  cause.startsWith(changedMeanwhile)
    ? translate('校验期间目标文件已变更。文件已保留在 {{path}}', {
        path: cause.slice(changedMeanwhile.length),
      })
    : translateRuntimeText(cause);
