import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { type FileKind, fileKindOfItem } from '../fileList/kinds/fileKinds';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import { beaconMultiselect, beaconSharePanelShow } from '../telemetry/usageBeacon';
import { useShare } from './links/useShare';
import type { ShareCreateInput, ShareResult } from './records';
import { ShareDialog } from './seams';

interface PendingShare extends Pick<ShareCreateInput, 'fileList' | 'dirList' | 'shareName'> {
  /** Of a single item. */
  fileTypeKind?: FileKind;
}

/** Makes a link to the selected files. */
export function useSharing({ selected }: SelectedFiles): FileFeature {
  const { createShare, copyLink, openExternal } = useShare();
  const [pending, setPending] = useState<PendingShare>();
  const [result, setResult] = useState<ShareResult>();
  if (!ShareDialog.ready) return { actions: {} };

  const create = async (expiredTime: number, sharePwd: string | undefined) => {
    let made: ShareResult | undefined;
    await attempt(
      async () => {
        const { fileList, dirList, shareName } = pending!;
        made = await createShare.runOrThrow({ fileList, dirList, shareName, expiredTime, sharePwd });
      },
      reason => reason || translate('创建分享失败'),
    );
    setResult(made);
    return made;
  };
  const copy = async (link: string) => {
    const isCopied = await attempt(
      () => copyLink.runOrThrow(link),
      reason => reason || translate('复制失败'),
    );
    if (isCopied) showToast(translate('链接已复制'));
  };
  return {
    actions: {
      share: {
        label: translate('分享'),
        icon: 'share',
        onClick() {
          beaconMultiselect('share');
          beaconSharePanelShow();
          setResult(undefined);
          setPending(shareOf(selected));
        },
      },
    },
    dialogs: (
      <ShareDialog
        open={pending !== undefined}
        result={result}
        draftName={pending?.shareName ?? ''}
        fileTypeKind={pending?.fileTypeKind}
        onCreateShare={create}
        onResetShare={() => setResult(undefined)}
        onCopy={link => void copy(link)}
        onOpenExternal={address => void attempt(() => openExternal.run(address))}
        onClose={() => setPending(undefined)}
      />
    ),
  };
}

const shareOf = (items: readonly DiskItem[]): PendingShare => ({
  shareName:
    items.length > 1
      ? translate('{{name}}等{{count}}个文件', { name: items[0]!.name, count: items.length })
      : items[0]!.name,
  fileList: items
    .filter(({ isDir }) => !isDir)
    .map(({ parentKey, key }) => ({ pdirKey: parentKey, fileId: key })),
  dirList: items
    .filter(({ isDir }) => isDir)
    .map(({ parentKey, key }) => ({ pdir_key: parentKey, dir_key: key })),
  fileTypeKind: items.length === 1 ? fileKindOfItem(items[0]!) : undefined,
});
