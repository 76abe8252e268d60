import type { FC } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import { DirPickerDialog } from '../picker/DirPickerDialog';
import type { PickerProps } from '../picker/FolderPicker';
import { DecompressProgress } from './DecompressProgress';
import { DecompressVipDialog } from './DecompressVipDialog';
import type { Decompression } from './useDecompression';

interface DecompressDialogsProps {
  decompression: Omit<Decompression, 'startDecompress' | 'decompressTo'>;
  /** Asks where to. */
  Picker?: FC<PickerProps>;
  /** The files are there, and the user has seen it. */
  onComplete: () => void;
}

/** Everything that unpacking an archive asks and tells. */
export function DecompressDialogs({
  decompression,
  Picker = DirPickerDialog,
  onComplete,
}: DecompressDialogsProps) {
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  const openVipPage = (aid = 'desktop_compress_decompress') =>
    void signedIn(`${env.get().apiBaseUrl}/vip/privilege?isShowWebpayBox=1&aid=${aid}`);
  const { progressVisible, closeVipGuide, ...run } = decompression;
  return (
    <>
      {run.dirPickerVisible && (
        <Picker
          title={translate('解压到')}
          confirmText={translate('开始解压')}
          onConfirm={run.onDirPickerConfirm}
          onCancel={run.onDirPickerCancel}
        />
      )}
      {progressVisible && (
        <DecompressProgress
          {...run}
          visible
          onCancel={run.onCancelDecompress}
          onComplete={() => {
            run.onProgressComplete();
            onComplete();
          }}
          onOpenVip={() => openVipPage('desktop_decompress_space')}
        />
      )}
      <DecompressVipDialog
        open={run.vipGuideVisible}
        onClose={closeVipGuide}
        onOpenVip={() => {
          openVipPage();
          closeVipGuide();
        }}
      />
    </>
  );
}
