import { useState } from 'react';
import type { SelectedFiles } from '../../drive/SelectedFiles';
import type { FileFeature } from '../../fileList/fileMenus';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { StorageFullNotice } from '../../notices/storage/StorageFullNotice';
import { isUploadRefused } from '../../notices/storage/spaceNoticeOf';
import { DirPickerDialog } from '../../picker/DirPickerDialog';
import { beaconUploadDrag, beaconUploadEntrance, beaconUploadFolder } from '../../telemetry/usageBeacon';
import { useUploadFolderSetting } from '../useUploadFolderSetting';
import { placeOfChoice, placeOfPath, type UploadPlace } from './uploadPlace';
import { useCheckedUpload } from './useCheckedUpload';

/** Sends local files and folders to the listed folder. */
export function useUploading({ path, isNarrowed, announcesTransfers }: SelectedFiles): FileFeature {
  const { fs } = usePlatform();
  const { userInfo, isRecalled } = useUser();
  const uploadChecked = useCheckedUpload();
  const { uploadDirKey, uploadPath } = useUploadFolderSetting();
  /** They wait for a folder to be chosen. */
  const [homeless, setHomeless] = useState<string[]>([]);
  const [isRefused, setRefused] = useState(false);
  if (!path) return { actions: {} };

  const announce = announcesTransfers ? () => showToast(translate('已加入上传列表')) : undefined;
  const upload = (filePaths: string[], place: UploadPlace) => uploadChecked(filePaths, place, announce);

  /** Where only files of a type are listed, nobody would see what was added: it goes to a folder of its own. */
  const send = async (filePaths: string[], ownPlace?: UploadPlace) => {
    if (!filePaths.length) return;
    const place = isNarrowed ? ownPlace : placeOfPath(path);
    if (place) await upload(filePaths, place);
    else if (isNarrowed) setHomeless(filePaths);
  };

  const pick = async (openDirectory: boolean) => {
    if (!isRecalled && isUploadRefused(userInfo)) {
      setRefused(true);
      return;
    }
    if (openDirectory) beaconUploadFolder();
    else beaconUploadEntrance();
    const { canceled, filePaths } = await fs.pickFiles({ openDirectory, multiple: true });
    if (canceled) return;
    const chosenPlace = {
      pdirKey: uploadDirKey,
      ppdirKey: '',
      targetPath: uploadPath || translate('Harbel'),
    };
    await send(filePaths, uploadDirKey ? chosenPlace : undefined);
  };

  return {
    actions: {
      uploadFiles: {
        label: translate('上传文件'),
        icon: 'upload',
        onClick: () => void attempt(() => pick(false)),
      },
      uploadFolder: {
        label: translate('上传文件夹'),
        icon: 'folder-upload',
        onClick: () => void attempt(() => pick(true)),
      },
    },
    takeDropped(filePaths, folder) {
      beaconUploadDrag();
      void (folder ? upload(filePaths, placeOfPath([...path, folder])!) : send(filePaths));
    },
    dialogs: (
      <>
        {homeless.length > 0 && (
          <DirPickerDialog
            onConfirm={choice => {
              setHomeless([]);
              void upload(homeless, placeOfChoice(choice));
            }}
            onCancel={() => setHomeless([])}
          />
        )}
        <StorageFullNotice open={isRefused} onClose={() => setRefused(false)} />
      </>
    ),
  };
}
