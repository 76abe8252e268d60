import { useRef, useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { DriveFilePickerDialog } from './DriveFilePickerDialog';
import { useShareDir } from './useShareDir';

/** Copies things of the drive into the open folder of a group. */
export function useGroupImport(refresh: () => void) {
  const { importToOpenDir } = useShareDir();
  const { mainDirKey } = useUser();
  const [isPicking, setPicking] = useState(false);
  /** Tells the openings apart: a late success ends only its own. */
  const turn = useRef(0);
  /** Whoever closes the dialog gives up what hasn't begun. */
  const copying = useRef<AbortController>(null);
  const add = async (picks: DiskItem[]) => {
    const mine = turn.current;
    copying.current = new AbortController();
    const { signal } = copying.current;
    let isCopied = false;
    await attempt(
      async () => {
        isCopied = (await importToOpenDir.runOrThrow(picks, signal)) === true;
      },
      () => translate('导入失败'),
    );
    // A part may be there also after a failure.
    refresh();
    if (!isCopied || mine !== turn.current) return;
    setPicking(false);
    showToast(translate('导入成功'));
  };
  return {
    start() {
      turn.current += 1;
      setPicking(true);
    },
    dialog: isPicking && (
      <DriveFilePickerDialog
        // A dialog that was opened before the main folder is known begins anew with it.
        key={mainDirKey}
        title={translate('从Harbel添加文件')}
        confirmText={translate('添加到共享组')}
        confirmLoading={importToOpenDir.state.status === 'pending'}
        mainDirKey={mainDirKey ?? ''}
        onConfirm={picks => void add(picks)}
        onClose={() => {
          copying.current?.abort();
          setPicking(false);
        }}
      />
    ),
  };
}
