import { useState } from 'react';
import { channels } from '../../../bridge/channels';
import type { FileActions } from '../../fileList/fileMenus';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { showFailure, showToast } from '../../kit/message/feedbackToast';
import { DirPickerDialog } from '../../picker/DirPickerDialog';
import type { DirPickerChoice } from '../../picker/FolderPicker';
import { placeOfChoice } from '../../transfer/menus/uploadPlace';
import { isPicture } from '../../transfer/upload/uploadNames';
import { useTransfer } from '../../transfer/useTransfer';

interface LocalPhotos {
  photos: string[];
  /** What they hold joins no album. */
  folders: string[];
  /** The album that was open. */
  groupId: number | null;
}

/** Sends photos to a folder of the drive, and single ones also into the open album. */
export function usePhotoUpload(openGroupId: number | null) {
  const { fs, ipc } = usePlatform();
  const { uploadFiles } = useTransfer({ subscribeTasks: false });
  /** They wait for a folder of the drive to be chosen. */
  const [pending, setPending] = useState<LocalPhotos>();

  const takePhotos = async (paths: string[]) => {
    const photos = paths.filter(isPicture);
    const others = paths.filter(path => !isPicture(path));
    const isFolder = await ipc.invoke(channels.fs.areFolders, others);
    const folders = others.filter((_, at) => isFolder[at]);
    const filtered = others.length - folders.length;
    if (filtered === paths.length) return showFailure(translate('未选中图片文件'));
    if (filtered) showToast(translate('已过滤 {{filtered}} 个非图片文件', { filtered }));
    setPending({ photos, folders, groupId: openGroupId });
  };
  const pick = async (openDirectory: boolean) => {
    const { canceled, filePaths } = await fs.pickFiles({
      multiple: true,
      ...(openDirectory ? { openDirectory } : { imageOnly: true }),
    });
    if (canceled || !filePaths.length) return;
    if (openDirectory) setPending({ photos: [], folders: filePaths, groupId: null });
    else await takePhotos(filePaths);
  };

  const upload = async (choice: DirPickerChoice) => {
    const { photos, folders, groupId } = pending!;
    setPending(undefined);
    await uploadFiles.runOrThrow({
      ...placeOfChoice(choice),
      filePaths: [...photos, ...folders],
      imageOnly: true,
      origin: 'album_photo',
      // The album of ungrouped photos has the number 0: new photos are in it anyway.
      albumId: groupId || undefined,
    });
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
    takePhotos: (paths: string[]) => void attempt(() => takePhotos(paths)),
    picker: pending && (
      <DirPickerDialog
        onConfirm={choice => void attempt(() => upload(choice), translate('上传失败'))}
        onCancel={() => setPending(undefined)}
      />
    ),
  };
}
