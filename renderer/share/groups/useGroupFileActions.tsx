import { useState } from 'react';
import { useDiskController } from '../../drive/useDiskController';
import { validateFileName } from '../../drive/validateFileName';
import type { BatchAction } from '../../fileList/controls/BatchActionBar';
import { useEditedName } from '../../fileList/rows/useEditedName';
import { useDepartures } from '../../files/useDepartures';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { showFailure, showToast } from '../../kit/message/feedbackToast';
import { useScheduleDownloadSelection } from '../../transfer/useTransfer';
import { GroupFileDialogs } from './GroupFileDialogs';
import type { GroupItem } from './toGroupItem';
import { useShareDir } from './useShareDir';

interface GroupFileActionsOptions {
  folderKey: string;
  selected: GroupItem[];
  clearSelection: () => void;
}

export type GroupFileActions = ReturnType<typeof useGroupFileActions>;

/** What can be done with selected files of the open group, and the dialogs that belong to it. */
export function useGroupFileActions({ folderKey, selected, clearSelection }: GroupFileActionsOptions) {
  const { renameFile, deleteFiles, saveToCloud } = useShareDir();
  const { invalidateDirCaches } = useDiskController({ subscribeDir: false });
  const scheduleDownload = useScheduleDownloadSelection();
  const { leaving, sendAway } = useDepartures();
  const { editedId, draft, startEditing, stopEditing, resumeEditing } = useEditedName();
  const [dialog, setDialog] = useState<'save' | 'remove'>();
  /** What the dialog is about: meanwhile others may take a part of it out of the list. */
  const [items, setItems] = useState<GroupItem[]>([]);
  const ask = (kind: 'save' | 'remove') => {
    setItems(selected);
    setDialog(kind);
  };
  const close = () => setDialog(undefined);

  const download = async () => {
    const isPack = selected.length > 1 || selected[0]!.isDir;
    const failure = isPack ? translate('获取打包下载信息失败') : translate('获取下载信息失败');
    let isReady: boolean | undefined;
    await attempt(
      async () => {
        // The service may leave out where an entry lies.
        const files = selected.map(item => ({ ...item, parentKey: folderKey }));
        isReady = await scheduleDownload.runOrThrow(files);
        if (isReady === false) throw new Error(failure);
      },
      () => failure,
    );
    if (isReady) clearSelection();
  };
  const change = async (files: GroupItem[], run: () => Promise<unknown>, done: string, failed: string) => {
    const isDone = await sendAway(files, () => attempt(run, failed));
    if (isDone) {
      showToast(done);
      clearSelection();
    }
    return isDone;
  };
  const save = (pdirKey: string, ppdirKey: string) => {
    close();
    return change(
      items,
      async () => {
        await saveToCloud.runOrThrow(items, pdirKey, ppdirKey);
        invalidateDirCaches([pdirKey]);
      },
      translate('已保存到Harbel'),
      translate('保存到Harbel失败'),
    );
  };
  const remove = () => {
    close();
    return change(
      items,
      () => deleteFiles.runOrThrow(items),
      translate('已从共享组移除'),
      translate('移除失败'),
    );
  };
  const rename = async (item: GroupItem, name: string) => {
    const problem = name === item.name ? '' : validateFileName(name);
    if (problem) return showFailure(problem);
    stopEditing();
    if (name === item.name) return;
    const isTaken = await change(
      [item],
      () => renameFile.runOrThrow(item, name),
      translate('重命名成功'),
      translate('重命名失败'),
    );
    if (!isTaken) resumeEditing(item.key, name);
  };

  const only = selected.length === 1 ? selected[0] : undefined;
  const actions = {
    download: { key: 'download', label: translate('下载'), icon: 'download', onClick: () => void download() },
    save: {
      key: 'save',
      label: translate('保存到Harbel'),
      icon: 'folder-move',
      onClick: () => ask('save'),
    },
    rename: {
      key: 'rename',
      label: translate('重命名'),
      icon: 'edit',
      extra: 'F2',
      disabled: !only,
      onClick: () => only && startEditing(only.key),
    },
    remove: {
      key: 'remove',
      label: translate('删除'),
      icon: 'delete',
      extra: 'Delete',
      danger: true,
      onClick: () => ask('remove'),
    },
  } satisfies Record<string, BatchAction & { extra?: string; danger?: boolean }>;

  return {
    actions,
    leaving,
    naming: {
      editedId,
      draft,
      cancel: stopEditing,
      commit(item: GroupItem, name: string): void {
        void rename(item, name);
      },
    },
    dialogs: (
      <GroupFileDialogs
        open={dialog}
        count={items.length}
        onSave={({ pdirKey, ppdirKey }) => void save(pdirKey, ppdirKey)}
        onRemove={() => void remove()}
        onCancel={close}
      />
    ),
  };
}
