import { useEffect, useRef, useState } from 'react';
import type { UpdateEvent, UpdateInfo, UpdateProgress, UpdateState } from '../../common/updateRecords';
import { getPlatform } from '../foundation/platform/registry';

interface Shown {
  status: UpdateState['status'];
  updateInfo: UpdateInfo | null;
  progress: UpdateProgress | null;
  /** The answer "none" is for somebody who has asked here. */
  isManualCheck: boolean;
}

const nothing: Shown = { status: 'idle', updateInfo: null, progress: null, isManualCheck: false };

/** How far the host is with the client's next version. */
export function useAutoUpdate() {
  const [shown, setShown] = useState(nothing);
  const isAsked = useRef(false);
  const { autoUpdate } = getPlatform();

  useEffect(() => {
    let isLate = false;
    const stop = autoUpdate.onUpdateEvent(event => {
      isLate = true;
      const isManualCheck = event.type === 'not-available' && isAsked.current;
      if (event.type === 'not-available') isAsked.current = false;
      setShown(now => ({ ...after(now, event), isManualCheck }));
    });
    autoUpdate.getState().then(
      ({ status, info }) => isLate || setShown(now => ({ ...now, status, updateInfo: info })),
      error => console.error('[useAutoUpdate] getState error:', error),
    );
    return stop;
  }, [autoUpdate]);

  return {
    ...shown,
    async checkForUpdates() {
      isAsked.current = true;
      setShown(now => ({ ...now, isManualCheck: false }));
      try {
        await autoUpdate.checkForUpdates();
      } catch (error) {
        isAsked.current = false;
        console.error('[useAutoUpdate] checkForUpdates error:', error);
      }
    },
    async downloadUpdate() {
      await autoUpdate
        .downloadUpdate()
        .catch(error => console.error('[useAutoUpdate] downloadUpdate error:', error));
    },
    /** Fails with the host's reason when nothing may be installed. */
    quitAndInstall: () => autoUpdate.quitAndInstall(),
  };
}

function after(now: Shown, event: UpdateEvent): Shown {
  switch (event.type) {
    case 'checking':
    case 'not-available':
      return { ...now, status: event.type };
    case 'progress':
      return { ...now, status: 'downloading', progress: event.progress };
    case 'error':
    case 'verify-failed':
      return { ...now, status: 'error' };
    default:
      return { ...now, status: event.type, updateInfo: event.info, progress: null };
  }
}
