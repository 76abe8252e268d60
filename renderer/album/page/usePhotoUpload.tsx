import { useState } from 'react';
import { diskServiceToken } from '../../drive/services/DiskService';
import type { FileActions } from '../../fileList/fileMenus';
import { useService } from '../../foundation/container/useService';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { DirPickerDialog } from '../../picker/DirPickerDialog';
import type { DirPickerChoice } from '../../picker/FolderPicker';
import { baseNameOfPath } from '../../transfer/baseNameOfPath';
import { placeOfChoice } from '../../transfer/menus/uploadPlace';
import { transferServiceToken } from '../../transfer/service/TransferService';
import { isPicture } from '../../transfer/upload/uploadNames';
import { useTransfer } from '../../transfer/useTransfer';
import { albumServiceToken } from '../library/AlbumService';
import { moveUploadedPhotosIntoGroup } from './moveUploadedPhotosIntoGroup';

/** Sends photos to a folder of the drive, and single ones also into the open album. */
export function usePhotoUpload(openGroupId: number | null) {
  const { fs } = usePlatform();
  const transfers = useService(transferServiceToken);
  const disk = useService(diskServiceToken);
  const album = useService(albumServiceToken);
  const { uploadFiles, checkUploadConflicts } = useTransfer({ subscribeTasks: false });
  /** They wait for a folder to be chosen. */
  const [pending, setPending] = useState<{ filePaths: string[]; isFolders?: boolean }>();

  const takePhotos = (paths: string[]) => {
    const filePaths = paths.filter(isPicture);
    const filtered = paths.length - filePaths.length;
    if (!filePaths.length) return showToast(translate('未选中图片文件'));
    if (filtered) showToast(translate('已过滤 {{filtered}} 个非图片文件', { filtered }));
    setPending({ filePaths });
  };
  const pick = async (openDirectory: boolean) => {
    const { canceled, filePaths } = await fs.pickFiles({
      multiple: true,
      ...(openDirectory ? { openDirectory } : { imageOnly: true }),
    });
    if (canceled || !filePaths.length) return;
    if (openDirectory) setPending({ filePaths, isFolders: true });
    else takePhotos(filePaths);
  };

  const upload = async (choice: DirPickerChoice) => {
    const { filePaths, isFolders } = pending!;
    setPending(undefined);
    const place = placeOfChoice(choice);
    // What belongs to no album is what new photos are anyway.
    const groupId = isFolders ? undefined : openGroupId || undefined;
    const names = groupId ? [...new Set(filePaths.map(baseNameOfPath))] : [];
    const taken = names.length && (await checkUploadConflicts.runOrThrow(place.pdirKey, names));
    const tasks = await uploadFiles.runOrThrow({
      ...place,
      filePaths,
      imageOnly: true,
      origin: 'album_photo',
    });
    if (!groupId || !tasks?.length) return;
    const takenNames = new Set(taken ? taken.conflicts.map(({ fileName }) => fileName) : []);
    void moveUploadedPhotosIntoGroup(
      { transfers, disk, album },
      { tasks, pdirKey: place.pdirKey, takenNames, groupId },
    );
  };

  const actions = {
    uploadFiles: {
      label: translate('上传照片'),
      icon: 'image-add',
      onClick: () => void attempt(() => pick(false)),
    },
    uploadFolder: {
      label: translate('上传照片文件夹'),
      icon: 'folder-upload',
      onClick: () => void attempt(() => pick(true)),
    },
  } satisfies FileActions;
  return {
    actions,
    takePhotos,
    picker: pending && (
      <DirPickerDialog
        onConfirm={choice =>
          void attempt(
            () => upload(choice),
            reason => reason || translate('上传失败'),
          )
        }
        onCancel={() => setPending(undefined)}
      />
    ),
  };
}
