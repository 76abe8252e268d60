import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { ArchiveDownloadSource } from '../drive/services/ArchiveLinks';
import { decompressErrorCode } from '../drive/services/archiveErrors';
import { type DecompressProgressInfo, diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import { selectUserInfo } from '../foundation/account/useUser';
import { useService } from '../foundation/container/useService';
import { isOfflineError } from '../foundation/network/useAsyncAction';
import { useAppSelector } from '../foundation/store/appState';
import { runDecompression } from './runDecompression';

/** A folder of the drive, and the one that holds it. */
export interface DecompressTarget {
  pdirKey: string;
  ppdirKey: string;
}

/** Finds an archive's bytes where the service can't find them by itself. */
export type DownloadSourceProvider = (archive: DiskItem) => Promise<ArchiveDownloadSource | undefined>;

interface Order {
  archive: DiskItem;
  /** Of files in the archive; none for all. */
  paths: readonly string[];
}

interface Run extends Order {
  target: DecompressTarget;
  stop: AbortController;
  progress: DecompressProgressInfo & {
    errorCode?: number;
    /** Nobody has heard whether it has begun. */
    isUnanswered?: boolean;
  };
}

/** Unpacks archives: asks where to, shows how far it is, and tells who may. */
export function useDecompression(downloadSourceProvider?: DownloadSourceProvider) {
  const previewService = useService(diskPreviewServiceToken);
  const vipType = useAppSelector(selectUserInfo)?.vipType ?? 0;
  /** Waits for a folder. */
  const [order, setOrder] = useState<Order>();
  const [run, setRun] = useState<Run>();
  const [vipGuideVisible, setVipGuideVisible] = useState(false);

  const start = async (
    { archive, paths, target }: Order & { target: DecompressTarget },
    password?: string,
  ): Promise<void> => {
    const stop = new AbortController();
    const { signal } = stop;
    const tell = (progress: Run['progress']) => {
      if (!signal.aborted) setRun({ archive, paths, target, stop, progress });
    };
    tell({ status: 'processing', progress: 0 });
    try {
      const downloadSource = await downloadSourceProvider?.(archive);
      const { pdirKey: dstPdirKey, ppdirKey: dstPPdirKey } = target;
      const input = { archive, dstPdirKey, dstPPdirKey, selectedPaths: paths, password, downloadSource };
      await runDecompression(input, { previewService, signal, tell });
    } catch (error) {
      if (signal.aborted) return;
      const errorCode = decompressErrorCode(error);
      if (errorCode !== undefined || vipType > 0) {
        const isUnanswered = isOfflineError((error as Error).cause);
        return tell({ status: 'failed', progress: 0, errorCode, isUnanswered });
      }
      setRun(undefined);
      setVipGuideVisible(true);
    }
  };

  /** Else a membership is offered. */
  const isWithinLimit = (archive: DiskItem): boolean => {
    const isWithin = archive.size <= previewService.getMaxDecompressSize(vipType);
    if (!isWithin) setVipGuideVisible(true);
    return isWithin;
  };
  const hideProgress = () => setRun(undefined);

  return {
    vipType,
    isWithinLimit,
    startDecompress(order: Order): boolean {
      if (!isWithinLimit(order.archive)) return false;
      setOrder(order);
      return true;
    },
    async decompressTo(order: Order, target: DecompressTarget): Promise<boolean> {
      if (!isWithinLimit(order.archive)) return false;
      await start({ ...order, target });
      return true;
    },
    dirPickerVisible: order !== undefined,
    onDirPickerCancel: () => setOrder(undefined),
    onDirPickerConfirm(target: DecompressTarget) {
      setOrder(undefined);
      if (order) void start({ ...order, target });
    },
    progressVisible: run !== undefined,
    ...(run?.progress ?? { status: 'pending' as const, progress: 0 }),
    onCancelDecompress() {
      run?.stop.abort();
      hideProgress();
    },
    onProgressComplete: hideProgress,
    onPasswordSubmit: (password: string) => void (run && start(run, password)),
    vipGuideVisible,
    showVipGuide: () => setVipGuideVisible(true),
    closeVipGuide: () => setVipGuideVisible(false),
  };
}

export type Decompression = ReturnType<typeof useDecompression>;
