import { useEffect, useState } from 'react';
import { channels } from '../../bridge/channels';
import type { TransferSettings } from '../../common/settings';
import { usePlatform } from '../foundation/platform/usePlatform';

type UploadFolder = Pick<TransferSettings, 'uploadDirKey' | 'uploadPath'>;

/** The cloud folder that the settings name for uploads; empty texts when none is chosen. */
export function useUploadFolderSetting(): UploadFolder {
  const { ipc } = usePlatform();
  const [folder, setFolder] = useState<UploadFolder>({ uploadDirKey: '', uploadPath: '' });
  useEffect(() => {
    const take = ({ uploadDirKey, uploadPath }: TransferSettings) => setFolder({ uploadDirKey, uploadPath });
    ipc.invoke(channels.settings.getTransfer).then(take, () => {});
    return ipc.on(channels.settings.transferChanged, take);
  }, [ipc]);
  return folder;
}
