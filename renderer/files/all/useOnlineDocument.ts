import { usePlatform } from '../../foundation/platform/usePlatform';
import { useOpenAddress } from '../../shell/hooks/useOpenAddress';
import type { OnlineDocumentKind } from '../../shell/navigationBus';
import { beaconCreateSuccess } from '../../telemetry/usageBeacon';
import { attempt } from '../attempt';
import type { DiskController } from '../hooks/useDiskController';
import type { DirPathEntry } from '../mechanics/DirectoryStack';

/** In milliseconds; the browser needs a moment to make the document. */
const timeToAppear = 4000;

/** Makes an online document in the open folder, and opens it in the system's browser. */
export function useOnlineDocument(disk: DiskController, path: readonly DirPathEntry[]) {
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  return async (kind: OnlineDocumentKind) => {
    const folder = path.at(-1);
    if (!folder) return;
    const query = new URLSearchParams({
      type: kind,
      ppdirKey: path.at(-2)?.key ?? folder.key,
      pdirKey: folder.key,
    });
    beaconCreateSuccess(kind === 'tdoc' ? 'document' : 'sheet');
    await attempt(() => signedIn(`${env.get().apiBaseUrl}/create?${query}`));
    setTimeout(() => attempt(() => disk.refresh.run()), timeToAppear);
  };
}
