import { useEffect, useEffectEvent, useRef } from 'react';
import type { FileActions } from '../../fileList/fileMenus';
import { useDropFiles } from '../../fileList/useDropFiles';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { useCompletedUploads, useTransfer } from '../../transfer/useTransfer';
import type { ShareDirDetail } from '../records';

/** Sends local files and folders to the open folder of a group, and has it listed anew when they are there. */
export function useGroupUploads({ path }: ShareDirDetail, refresh: () => void) {
  const { fs } = usePlatform();
  const { uploadFiles } = useTransfer({ subscribeTasks: false });
  const folderKey = path.at(-1)!.key;

  const upload = async (filePaths: string[]) => {
    if (!filePaths.length) return;
    const place = {
      pdirKey: folderKey,
      ppdirKey: path.at(-2)?.key ?? '',
      targetPath: path.map(({ name }) => name).join('/'),
    };
    const isQueued = await attempt(
      () => uploadFiles.runOrThrow({ ...place, filePaths }),
      reason => reason || translate('上传失败'),
    );
    if (isQueued) refresh();
  };
  const pick = async (openDirectory: boolean) => {
    const { canceled, filePaths } = await fs.pickFiles({ openDirectory, multiple: true });
    if (!canceled) await upload(filePaths);
  };

  const uploads = useCompletedUploads();
  const seen = useRef<ReadonlySet<string>>(undefined);
  const follow = useEffectEvent(() => {
    const before = seen.current;
    seen.current = new Set(uploads.map(({ id }) => id));
    const isNew = uploads.some(({ id, targetDirKey }) => !before?.has(id) && targetDirKey === folderKey);
    if (before && isNew) refresh();
  });
  useEffect(() => follow(), [uploads, folderKey]);

  const actions: FileActions = {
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
  };
  return { actions, isDropping: useDropFiles(paths => void upload(paths)) };
}
