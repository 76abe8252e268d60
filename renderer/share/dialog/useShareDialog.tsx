import { type ReactNode, useState } from 'react';
import type { FileKind } from '../../fileList/kinds/fileKinds';
import { beaconSharePanelShow } from '../../telemetry/usageBeacon';
import type { ShareCreateInput } from '../records';
import { ShareDialog } from './ShareDialog';

interface Sharing {
  /** Tells the openings apart: each begins afresh, while the one before may still fade away. */
  turn: number;
  isOpen: boolean;
  draft: ShareCreateInput;
  kind: FileKind;
}

/** The way to a share link for every page: `share` opens the dialog for what a link shall lead to. */
export function useShareDialog() {
  const [sharing, setSharing] = useState<Sharing>();
  const dialog: ReactNode = sharing && (
    <ShareDialog
      key={sharing.turn}
      open={sharing.isOpen}
      draft={sharing.draft}
      kind={sharing.kind}
      onClose={() => setSharing({ ...sharing, isOpen: false })}
    />
  );
  return {
    share(draft: ShareCreateInput, kind: FileKind): void {
      beaconSharePanelShow();
      setSharing({ turn: (sharing?.turn ?? 0) + 1, isOpen: true, draft, kind });
    },
    dialog,
  };
}
