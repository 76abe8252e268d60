import { type MouseEvent, useState } from 'react';
import { useStore } from 'react-redux';
import type { FileActions } from '../../../fileList/fileMenus';
import { translate } from '../../../foundation/i18n/i18n';
import { usePlatform } from '../../../foundation/platform/usePlatform';
import type { AppState } from '../../../foundation/store/appState';
import { Button } from '../../../kit';
import { attempt } from '../../../kit/message/attempt';
import { showFailure } from '../../../kit/message/feedbackToast';
import { useTransfer } from '../../../transfer/useTransfer';
import type { SafeBoxPlace } from '../../api/SafeBoxApi';
import { useSafeBoxSetupStatus } from '../../safeBoxState';
import { type Point, UploadFlight } from './UploadFlight';

/** Sends local files and folders to the open folder of the box, for members. */
export function useBoxUploads(place: SafeBoxPlace) {
  const isOffered = useSafeBoxSetupStatus() !== 'vip_expired';
  const store = useStore<AppState>();
  const { fs } = usePlatform();
  const { uploadFiles } = useTransfer({ subscribeTasks: false });
  const [flight, setFlight] = useState<Point>();

  const pick = async (openDirectory: boolean) => {
    const { canceled, filePaths } = await fs.pickFiles({ openDirectory, multiple: true });
    // Somebody may have taken an hour to choose.
    const { safeToken, setupStatus } = store.getState().safeBox;
    if (canceled || !filePaths.length || !safeToken) return false;
    if (setupStatus === 'vip_expired') {
      showFailure(translate('会员已到期，无法向保险箱添加文件'));
      return false;
    }
    await uploadFiles.runOrThrow({ ...place, safeToken, filePaths, targetPath: translate('保险箱') });
    return true;
  };
  const upload = async (openDirectory: boolean, from?: Point) => {
    let isQueued = false;
    await attempt(async () => {
      isQueued = await pick(openDirectory);
    }, translate('上传失败'));
    if (isQueued && from) setFlight(from);
  };
  const uploadFrom = (openDirectory: boolean) => (event: MouseEvent) => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    void upload(openDirectory, { x: left + width / 2, y: top + height / 2 });
  };

  const files = { label: translate('上传文件'), icon: 'upload' } as const;
  const folder = { label: translate('上传文件夹'), icon: 'folder-upload' } as const;
  const actions: FileActions = isOffered
    ? {
        uploadFiles: { ...files, onClick: () => void upload(false) },
        uploadFolder: { ...folder, onClick: () => void upload(true) },
      }
    : {};
  return {
    /** For the page's menu. */
    actions,
    buttons: isOffered && (
      <>
        <Button theme="primary" icon={files.icon} onClick={uploadFrom(false)}>
          {files.label}
        </Button>
        <Button icon={folder.icon} onClick={uploadFrom(true)}>
          {folder.label}
        </Button>
      </>
    ),
    flight: flight && <UploadFlight from={flight} onEnd={() => setFlight(undefined)} />,
  };
}
