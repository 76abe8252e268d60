import { useState } from 'react';
import type { SelectedFiles } from '../../drive/SelectedFiles';
import type { FileFeature } from '../../fileList/fileMenus';
import type { UserInfo } from '../../foundation/account/records';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { DirPickerDialog } from '../../picker/DirPickerDialog';
import { beaconUploadDrag, beaconUploadEntrance, beaconUploadFolder } from '../../telemetry/usageBeacon';
import { ConflictDialogHost } from '../conflicts/ConflictDialogHost';
import { uploadWithConflictCheck } from '../conflicts/uploadWithConflictCheck';
import { useConflictResolver } from '../conflicts/useConflictResolver';
import { useTransfer } from '../useTransfer';
import { useUploadFolderSetting } from '../useUploadFolderSetting';
import { placeOfChoice, placeOfPath, type UploadPlace } from './uploadPlace';

/** Sends local files and folders to the listed folder. */
export function useUploading({ path, isNarrowed }: SelectedFiles): FileFeature {
  const { fs } = usePlatform();
  const { userInfo } = useUser();
  const { uploadFiles, checkUploadConflicts } = useTransfer({ subscribeTasks: false });
  const conflicts = useConflictResolver();
  const { uploadDirKey, uploadPath } = useUploadFolderSetting();
  /** They wait for a folder to be chosen. */
  const [homeless, setHomeless] = useState<string[]>([]);
  if (!path) return { actions: {} };

  const upload = (filePaths: string[], place: UploadPlace) =>
    attempt(
      () =>
        uploadWithConflictCheck({
          ...place,
          filePaths,
          checkConflicts: checkUploadConflicts.run,
          resolveConflicts: conflicts.resolveConflicts,
          addUpload: uploadFiles.runOrThrow,
        }),
      reason => reason || translate('上传失败'),
    );

  /** Where only files of a type are listed, nobody would see what was added: it goes to a folder of its own. */
  const send = async (filePaths: string[], ownPlace?: UploadPlace) => {
    if (!filePaths.length) return;
    const place = isNarrowed ? ownPlace : placeOfPath(path);
    if (place) await upload(filePaths, place);
    else if (isNarrowed) setHomeless(filePaths);
  };

  const pick = async (openDirectory: boolean) => {
    if (refuseWhenFull(userInfo)) return;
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
        onClick() {
          beaconUploadEntrance();
          void attempt(() => pick(false));
        },
      },
      uploadFolder: {
        label: translate('上传文件夹'),
        icon: 'folder-upload',
        onClick() {
          beaconUploadFolder();
          void attempt(() => pick(true));
        },
      },
    },
    takeDropped(filePaths) {
      beaconUploadDrag();
      if (!refuseWhenFull(userInfo)) void send(filePaths);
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
        <ConflictDialogHost
          conflictState={conflicts.conflictState}
          onReplace={conflicts.handleReplace}
          onSkip={conflicts.handleSkip}
          onCancel={conflicts.handleCancel}
        />
      </>
    ),
  };
}

function refuseWhenFull(info: UserInfo | null): boolean {
  if (info?.spaceCleanInfo.userStatus !== 1 || !info.totalSpace || info.usedSpace < info.totalSpace)
    return false;
  showToast(translate('存储空间不足'));
  return true;
}
