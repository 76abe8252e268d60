import { useState } from 'react';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useDiskController } from '../drive/useDiskController';
import type { FileFeature } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import { useInbox } from './collect/useInbox';
import { InboxDialog } from './seams';

const noLink = { dirName: '', inboxUrl: '', inboxKey: '' };

/** A link by which other people send files into the selected folder. */
export function useCollecting({ path, selected, clearSelection }: SelectedFiles): FileFeature {
  const { patchCachedItem } = useDiskController({ subscribeDir: false });
  const { createInbox, stopInbox, setExpiredTime, copyLink } = useInbox();
  const [link, setLink] = useState<typeof noLink>();
  const [isStopping, setStopping] = useState(false);
  const folder = selected.length === 1 && selected[0]!.isDir ? selected[0]! : undefined;
  if (!InboxDialog.ready || !path || !folder) return { actions: {} };

  const patchFolder = (inboxKey: string | undefined) =>
    patchCachedItem(folder.parentKey, folder.key, { inboxKey });

  const start = () =>
    attempt(async () => {
      const made = await createInbox.run({
        ppDirKey: (path.at(-2) ?? path[0])?.key ?? '',
        pDirKey: folder.parentKey,
        dirKey: folder.key,
      });
      if (!made) throw new Error(translate('创建收集链接失败'));
      const { inboxKey, httpsRawUrl, rawUrl } = made;
      patchFolder(inboxKey);
      setLink({ dirName: folder.name, inboxUrl: httpsRawUrl || rawUrl, inboxKey });
    });
  const stop = async () => {
    setStopping(false);
    const isStopped = await attempt(
      () => stopInbox.runOrThrow(folder.inboxKey!),
      () => translate('停止收集失败'),
    );
    if (!isStopped) return;
    showToast(translate('已停止收集'));
    patchFolder(undefined);
    clearSelection();
  };
  const setDeadline = async (inboxKey: string, time: number) => {
    const isSet = await attempt(
      () => setExpiredTime.runOrThrow(inboxKey, time),
      () => translate('设置截止时间失败'),
    );
    if (isSet) showToast(translate('截止时间设置成功'));
    return isSet;
  };
  return {
    actions: {
      collect: folder.inboxKey
        ? { label: translate('取消收集'), icon: 'link', onClick: () => setStopping(true) }
        : { label: translate('收集文件'), icon: 'link', onClick: () => void start() },
    },
    dialogs: (
      <>
        <ConfirmDialog
          open={isStopping}
          title={translate('停止收集')}
          content={translate('确定要停止收集文件吗？停止收集后将不会再收到文件。')}
          onConfirm={() => void stop()}
          onCancel={() => setStopping(false)}
        />
        <InboxDialog
          {...(link ?? noLink)}
          open={link !== undefined}
          onCopy={text =>
            void attempt(() => copyLink.runOrThrow(text)).then(
              isCopied => isCopied && showToast(translate('链接已复制')),
            )
          }
          onSetExpiredTime={setDeadline}
          onClose={() => {
            setLink(undefined);
            clearSelection();
          }}
        />
      </>
    ),
  };
}
