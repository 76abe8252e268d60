import { useState } from 'react';
import type { SelectedFiles } from '../../drive/SelectedFiles';
import type { FileFeature } from '../../fileList/fileMenus';
import { translate } from '../../foundation/i18n/i18n';
import { showToast } from '../../kit/message/feedbackToast';
import { useTransfer } from '../useTransfer';
import { OfflineFileSelectDialog } from './OfflineFileSelectDialog';
import { OfflineInputDialog, type OfflineParsedPayload } from './OfflineInputDialog';

/** Has the service fetch links and torrents into the drive. */
export function useOfflineDownloads({ path }: SelectedFiles): FileFeature {
  const { loadOfflineTasks, startOfflinePolling } = useTransfer({ subscribeTasks: false });
  /** What is asked for: links or a torrent, and then which of its files. */
  const [question, setQuestion] = useState<'source' | OfflineParsedPayload>();
  if (!path) return { actions: {} };

  const close = () => setQuestion(undefined);
  const finish = () => {
    close();
    showToast(translate('已添加到离线下载'));
  };
  const followLinks = async () => {
    await loadOfflineTasks.run();
    await startOfflinePolling.run();
  };

  return {
    actions: {
      offlineDownload: {
        label: translate('BT/磁力链下载'),
        icon: 'link',
        onClick: () => setQuestion('source'),
      },
    },
    dialogs: (
      <>
        {question === 'source' && (
          <OfflineInputDialog
            onParsed={payload => {
              if (payload.fileList.length) return setQuestion(payload);
              finish();
              followLinks().catch(() => {}); // the transfer page asks again
            }}
            onCancel={close}
          />
        )}
        {typeof question === 'object' && (
          <OfflineFileSelectDialog payload={question} onSubmitted={finish} onCancel={close} />
        )}
      </>
    ),
  };
}
