import { translate } from '../../foundation/i18n/i18n';
import type { MenuItem } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { showToast, tellWaiting } from '../../kit/message/feedbackToast';
import type { ShareItem } from '../records';
import { linkAddressOf } from '../shareLinks';
import { copyWithNotice } from './copyWithNotice';
import { useCodeDialog } from './useCodeDialog';
import { useShare } from './useShare';

interface ShareActionsOptions {
  selected: readonly ShareItem[];
  clearSelection: () => void;
}

/** What can be done with the selected links, as entries of the bar and of the menu. */
export function useShareActions({ selected, clearSelection }: ShareActionsOptions) {
  const { cancelShares, copyLink, openExternal } = useShare();
  const { editCode, codeDialog } = useCodeDialog();

  const visit = (item: ShareItem) => void attempt(() => openExternal.runOrThrow(linkAddressOf(item)));
  const cancel = async () => {
    const isDone = await tellWaiting(
      attempt(
        () => cancelShares.runOrThrow(selected.map(({ shareKey }) => shareKey)),
        translate('取消分享失败'),
      ),
    );
    if (!isDone) return;
    showToast(translate('已取消分享'));
    clearSelection();
  };

  const stop = {
    key: 'cancel',
    label: translate('取消分享'),
    icon: 'unlink',
    onClick: () => void cancel(),
  } as const;
  const [item] = selected;
  const one = selected.length === 1 && item ? actionsOn(item) : undefined;
  return {
    visit,
    dialogs: codeDialog,
    bar: one ? [one.visit, one.copy] : [stop],
    more: one ? [one.code, stop] : [],
    menu: one
      ? ([
          { ...one.visit, label: translate('访问分享链接') },
          one.code,
          { ...one.copy, label: translate('复制分享链接') },
          { key: 'line', type: 'separator' },
          { ...stop, danger: true },
        ] satisfies MenuItem[])
      : [{ ...stop, danger: true }],
  };

  function actionsOn(item: ShareItem) {
    return {
      visit: { key: 'visit', label: translate('访问'), icon: 'jump', onClick: () => visit(item) },
      copy: {
        key: 'copy',
        label: translate('复制链接'),
        icon: 'link',
        onClick: () => void copyWithNotice(() => copyLink.runOrThrow(linkAddressOf(item))),
      },
      code: {
        key: 'code',
        label: item.sharePwd ? translate('修改提取码') : translate('创建提取码'),
        icon: 'lock',
        onClick: () => editCode(item),
      },
    } as const;
  }
}
