import type { Channel } from '../../bridge/channel';
import { channels } from '../../bridge/channels';
import type { BridgeRegistry } from './registry';

const { network, upload, download, tray, notification } = channels;

/** Operations of the bridge that no page needs any more. They do nothing, and each has its fixed answer. */
const retired: { answer: unknown; operations: Channel<'request', never, unknown>[] }[] = [
  {
    answer: undefined,
    operations: [
      network.download,
      network.cancelDownload,
      network.pauseDownload,
      network.resumeDownload,
      network.setProxyConfig,
      upload.startAll,
      upload.pauseAll,
      upload.cancelAll,
      upload.retry,
      upload.remove,
      download.retry,
      download.remove,
      notification.close,
      tray.setIcon,
      tray.setTooltip,
      tray.setMenu,
    ],
  },
  { answer: null, operations: [network.getProxyConfig, upload.getTask, download.getTask] },
  { answer: [], operations: [upload.addTasks, upload.getTasks, download.getTasks] },
  { answer: '', operations: [download.addTask] },
];

export function registerRetiredHandlers({ registry }: { registry: BridgeRegistry }): void {
  for (const { answer, operations } of retired) {
    for (const operation of operations) registry.handle(operation, () => answer);
  }
}
