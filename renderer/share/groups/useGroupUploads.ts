import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { DirRefreshDebouncer } from '../../drive/services/DirRefreshDebouncer';
import type { FileActions } from '../../fileList/fileMenus';
import { useDropFiles } from '../../fileList/useDropFiles';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { useCompletedUploads, useTransfer } from '../../transfer/useTransfer';
import type { ShareDirDetail } from '../records';
import { useShareDir } from './useShareDir';

/** In milliseconds: the files of a folder often arrive one right after the other. */
const pause = 300;

/** Sends local files and folders to the open folder of a group, and has it listed anew when they are there. */
export function useGroupUploads({ path }: ShareDirDetail) {
  const { refreshDetail } = useShareDir();
  const { fs } = usePlatform();
  const { uploadFiles } = useTransfer({ subscribeTasks: false });
  const place = {
    pdirKey: path.at(-1)!.key,
    ppdirKey: path.at(-2)?.key ?? '',
    targetPath: path.map(({ name }) => name).join('/'),
  };
  const [refreshes] = useState(() => new DirRefreshDebouncer(refreshDetail.runOrThrow, pause));
  useEffect(() => () => refreshes.dispose(), [refreshes]);

  const upload = async (filePaths: string[]) => {
    if (!filePaths.length) return;
    const isQueued = await attempt(
      () => uploadFiles.runOrThrow({ ...place, filePaths }),
      translate('上传失败'),
    );
    if (isQueued) refreshes.schedule(place.pdirKey);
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
    // What went into an uploaded folder lies deeper, but the folder itself is new here.
    const isNew = uploads.some(
      ({ id, targetDirKey, targetPath }) =>
        !before?.has(id) && (targetDirKey === place.pdirKey || targetPath === place.targetPath),
    );
    if (before && isNew) refreshes.schedule(place.pdirKey);
  });
  useEffect(() => follow(), [uploads, place.pdirKey]);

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
