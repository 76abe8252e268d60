import type { DirPathEntry } from '../drive/records';
import { useDiskController } from '../drive/useDiskController';
import type { OnlineDocumentKind } from '../foundation/page/navigationBus';
import { usePlatform } from '../foundation/platform/usePlatform';
import { attempt } from '../kit/message/attempt';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import { beaconCreateSuccess } from '../telemetry/usageBeacon';

/** In milliseconds; the browser needs a moment to make the document. */
const timeToAppear = 4000;

/** Makes an online document in the open folder, and opens it in the system's browser. */
export function useOnlineDocument(path: readonly DirPathEntry[]) {
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  const { invalidateDirCaches } = useDiskController({ subscribeDir: false });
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
    setTimeout(() => invalidateDirCaches([]), timeToAppear);
  };
}
