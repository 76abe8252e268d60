import { useEffect, useEffectEvent } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { useDiskController } from '../drive/useDiskController';
import { beaconUnzip } from '../telemetry/usageBeacon';
import { CompressPreview } from './CompressPreview';
import { DecompressDialogs } from './DecompressDialogs';
import { useArchiveBrowser } from './useArchiveBrowser';

interface CompressPreviewDialogProps {
  item: DiskItem;
  onClose: () => void;
}

/** Shows what an archive holds, and unpacks it, on pages that have no room for it themselves. */
export function CompressPreviewDialog({ item, onClose }: CompressPreviewDialogProps) {
  const browser = useArchiveBrowser();
  const { invalidateDirCaches } = useDiskController({ subscribeDir: false });
  const open = useEffectEvent(() => void browser.openArchive(item));
  useEffect(() => open(), []);
  const isCovered = browser.dirPickerVisible || browser.progressVisible || browser.vipGuideVisible;
  return (
    <>
      <CompressPreview
        open={browser.isArchiveMode && !isCovered}
        item={item}
        browser={browser}
        onClose={onClose}
        onDecompress={paths => {
          beaconUnzip('file_tab');
          browser.startDecompress(paths);
        }}
      />
      <DecompressDialogs
        decompression={{ ...browser, closeVipGuide: onClose }}
        onComplete={() => {
          invalidateDirCaches([]);
          onClose();
        }}
      />
    </>
  );
}
