import { useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useDiskController } from '../drive/useDiskController';
import type { FileAction, FileFeature } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';
import { attempt } from '../kit/message/attempt';
import { showToast, tellWaiting } from '../kit/message/feedbackToast';
import { InboxDialog } from './collect/InboxDialog';
import { useInbox } from './collect/useInbox';

/** A link by which other people send files into the selected folder. */
export function useCollecting({ path, selected, clearSelection }: SelectedFiles): FileFeature {
  const { patchCachedItem } = useDiskController({ subscribeDir: false });
  const { createInbox, stopInbox } = useInbox();
  const [link, setLink] = useState({ dirName: '', inboxUrl: '', inboxKey: '' });
  const [isShown, setShown] = useState(false);
  const [stopping, setStopping] = useState<DiskItem>();
  const turn = useRef(0);

  const patchFolder = ({ parentKey, key }: DiskItem, inboxKey: string | undefined) =>
    patchCachedItem(parentKey, key, { inboxKey });

  const start = (folder: DiskItem) => {
    turn.current += 1;
    const mine = turn.current;
    return attempt(async () => {
      const made = await createInbox.runOrThrow({
        ppDirKey: (path?.at(-2) ?? path?.[0])?.key ?? '',
        pDirKey: folder.parentKey,
        dirKey: folder.key,
      });
      const { inboxKey, httpsRawUrl, rawUrl } = made!;
      patchFolder(folder, inboxKey);
      // Another folder was chosen since: its link must stay on the screen.
      if (mine !== turn.current) return;
      setLink({ dirName: folder.name, inboxUrl: httpsRawUrl || rawUrl, inboxKey });
      setShown(true);
    }, translate('创建收集链接失败'));
  };
  const stop = async (folder: DiskItem) => {
    setStopping(undefined);
    const stopped = attempt(() => stopInbox.runOrThrow(folder.inboxKey!), translate('停止收集失败'));
    const isStopped = await tellWaiting(stopped);
    if (!isStopped) return;
    showToast(translate('已停止收集'));
    patchFolder(folder, undefined);
    clearSelection();
  };

  const [folder] = selected;
  const isOffered = path && selected.length === 1 && folder!.isDir;
  return {
    actions: isOffered ? { collect: actionOn(folder!) } : {},
    dialogs: (
      <>
        <ConfirmDialog
          open={stopping !== undefined}
          title={translate('停止收集')}
          content={translate('确定要停止收集文件吗？停止收集后将不会再收到文件。')}
          onConfirm={() => void stop(stopping!)}
          onCancel={() => setStopping(undefined)}
        />
        <InboxDialog
          {...link}
          open={isShown}
          onClose={() => {
            setShown(false);
            clearSelection();
          }}
        />
      </>
    ),
  };

  function actionOn(folder: DiskItem): FileAction {
    return folder.inboxKey
      ? { label: translate('取消收集'), icon: 'link', onClick: () => setStopping(folder) }
      : { label: translate('收集文件'), icon: 'link', onClick: () => void tellWaiting(start(folder)) };
  }
}
