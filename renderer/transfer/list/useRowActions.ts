import { useMemo, useRef } from 'react';
import { useNavigate } from 'react-router';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { FilesNavState } from '../../foundation/page/navigationBus';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import type { Transfer } from '../useTransfer';
import type { TransferRowModel } from './model/records';
import { quietly } from './quietly';

type RowAction = (row: TransferRowModel) => void;

export interface RowActions {
  pause: RowAction;
  resume: RowAction;
  retry: RowAction;
  /** Takes the task from the list, and stops it first if it moves. */
  remove: RowAction;
  /** Shows a downloaded file in the file manager, and the cloud folder of anything else. */
  locate: RowAction;
  buyCapacity: () => void;
}

const hasLocalFile = ({ kind, direction, localFilePath }: TransferTaskSnapshot) =>
  kind === 'normal' && direction === 'download' && Boolean(localFilePath);

export const canLocate = (task: TransferTaskSnapshot): boolean =>
  hasLocalFile(task) || Boolean(task.targetDirKey);

/** What can be done with one task. The functions stay the same, so that no row is drawn again for them. */
export function useRowActions(transfer: Transfer): RowActions {
  const needs = {
    transfer,
    navigate: useNavigate(),
    signedIn: useOpenAddress().signedIn,
    site: usePlatform().env.get().apiBaseUrl,
  };
  const newest = useRef(needs);
  newest.current = needs;
  return useMemo(
    () => ({
      pause: ({ id, raw }) => quietly(newest.current.transfer.pause.run(id, raw.direction)),
      resume: ({ id, raw }) => quietly(newest.current.transfer.resume.run(id, raw.direction)),
      retry({ id, dir }) {
        const { retryUpload, retryDownload } = newest.current.transfer;
        quietly(dir === 'up' ? retryUpload.run(id) : retryDownload.run(id));
      },
      remove({ id, raw }) {
        const { removeOfflineTask, removeTask } = newest.current.transfer;
        quietly(
          raw.kind === 'normal' ? removeTask.run(id, raw.direction, raw.status) : removeOfflineTask.run(id),
        );
      },
      locate({ raw }) {
        if (hasLocalFile(raw)) {
          quietly(newest.current.transfer.openInFolder.run(raw.localFilePath!));
          return;
        }
        // What went into the safe box lies in no folder of the drive.
        if (raw.direction === 'upload' && raw.localFilePath === '') {
          void newest.current.navigate('/safe-box');
          return;
        }
        const state: FilesNavState = { targetDirKey: raw.targetDirKey };
        void newest.current.navigate('/files/all', { state });
      },
      buyCapacity() {
        const { signedIn, site } = newest.current;
        quietly(signedIn(`${site}/vip/capacity?aid=zoviv_transfer_notenough`));
      },
    }),
    [],
  );
}
