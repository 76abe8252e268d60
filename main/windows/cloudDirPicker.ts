import { randomUUID } from 'node:crypto';
import { channels } from '../../bridge/channels';
import type { CloudDirAnswer } from '../../common/cloudDir';
import { giveUpAfter } from '../../common/limit';
import type { Stop } from '../../shell/signal';
import type { ShellPage, ShellWindow, ShellWindows } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { stopAll } from '../bridge/stopAll';
import type { TabManager } from './TabManager';

const answerLimitMs = 5 * 60_000;
/** The main window's picker closes first. */
const raiseDelayMs = 80;

interface PickerNeeds {
  registry: BridgeRegistry;
  windows: ShellWindows;
  window: ShellWindow;
  tabs: TabManager;
}

/**
 * Lets the settings window ask for a cloud folder. Only the main window's page can show cloud folders, so that window
 * comes forward, and the asking one afterwards.
 */
export function registerCloudDirPicker({ registry, windows, window, tabs }: PickerNeeds): Stop {
  const waiting = new Map<string, (answer: CloudDirAnswer | null) => void>();

  /** Null when nobody answers in time. */
  const ask = async (page: ShellPage): Promise<CloudDirAnswer | null> => {
    const requestId = randomUUID();
    let stopLimit: Stop = () => {};
    const answered = new Promise<CloudDirAnswer | null>(resolve => {
      waiting.set(requestId, resolve);
      stopLimit = giveUpAfter(answerLimitMs, () => resolve(null));
    });
    registry.push(page, channels.cloudDirPicker.open, { requestId });
    try {
      return await answered;
    } finally {
      stopLimit();
      waiting.delete(requestId);
    }
  };

  return stopAll([
    registry.handle(channels.settings.pickCloudDir, async caller => {
      const page = tabs.getActiveTabPage();
      if (!page) return null;
      const callingWindow = windows.of(caller);
      if (!window.visible) window.show();
      window.focus();
      const answer = await ask(page);
      if (answer && callingWindow) setTimeout(raise, raiseDelayMs, callingWindow);
      return answer?.result ?? null;
    }),
    registry.listen(channels.cloudDirPicker.result, (_page, answer) =>
      waiting.get(Object(answer).requestId)?.(answer),
    ),
    // The page that was asked goes with its window.
    () => {
      for (const end of waiting.values()) end(null);
    },
  ]);
}

function raise(window: ShellWindow): void {
  if (window.destroyed) return;
  if (window.minimized) window.restore();
  window.show();
  window.moveToTop();
  window.focus();
}
