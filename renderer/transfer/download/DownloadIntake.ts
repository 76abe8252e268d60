import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import type { AddTaskOptions, DownloadTaskInput } from '../model/records';
import { newTaskId } from '../model/taskIds';
import type { Parallelism } from '../service/Parallelism';
import type { TaskControls } from '../service/TaskControls';
import type { TransferCore } from '../service/TransferCore';
import { classifyDownloadScene } from '../tracking/downloadScene';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import type { DownloadContexts } from './DownloadContexts';
import type { DownloadScheduler } from './DownloadScheduler';

const log = createLogger('TransferService');

interface Needs {
  core: TransferCore;
  contexts: DownloadContexts;
  controls: TaskControls;
  scheduler: DownloadScheduler;
  parallelism: Parallelism;
  tracker: TransferAttemptTracker;
}

/** The page draws in between. */
const inputsAtOnce = 200;

type Item = DownloadTaskInput['item'];

/** Brings what pages want to have downloaded to the scheduler. */
export class DownloadIntake {
  /** Whoever is still at it sees by these that all were canceled or paused meanwhile. */
  private cancelGeneration = 0;
  private pauseGeneration = 0;

  constructor(private readonly needs: Needs) {}

  scheduleDownload(given: DownloadTaskInput | DownloadTaskInput[]): void {
    const { contexts, tracker, parallelism } = this.needs;
    const scheduler = this.needs.scheduler;
    const inputs = [given].flat();
    if (!inputs.length) return;
    // Who asks for something while all others are paused wants to have it.
    const options = { continueWhilePaused: scheduler.isPaused };
    const hasFolder = inputs.some(({ item }) => item.isDir);
    const fileCount = inputs.filter(({ item }) => !item.isDir).length;
    const batchId = tracker.nextBatchId('dl');
    const sceneOf = (input: DownloadTaskInput) => classifyDownloadScene({ ...input, isDir: hasFolder });
    tracker.ensureBatch(batchId, 'download', sceneOf(inputs[0]!), fileCount);
    for (const input of inputs) {
      const batch = { batchId, scene: sceneOf(input), batchSize: fileCount };
      contexts.batches.set(input.taskId, batch);
    }
    // The files of a folder are counted when it has been listed.
    const seal = () => {
      if (!hasFolder && fileCount) tracker.sealBatch(batchId, fileCount);
    };
    if (inputs.length > inputsAtOnce) {
      void this.enqueueDownloadChunks(scheduler, inputs, options, seal);
      parallelism.applySmartParallelism('download', true);
      return;
    }
    scheduler.addTasks(inputs, options);
    seal();
    parallelism.applySmartParallelism('download', hasFolder);
  }

  async scheduleDownloadSelection(items: Item[]): Promise<boolean | undefined> {
    const { core, controls, parallelism } = this.needs;
    const [first] = items;
    if (!first || core.isDisposed) return undefined;
    const scheduler = this.needs.scheduler;
    const generation = this.cancelGeneration;
    const taskId = newTaskId();
    const isPack = items.length > 1 || first.isDir;
    const input = { taskId, createdAt: Date.now(), ...(isPack ? packOf(taskId, items) : { item: first }) };
    const isReady = await new Promise<boolean | undefined>(onInitialLink => {
      const options = { continueWhilePaused: scheduler.isPaused, onInitialLink };
      if (scheduler.addTask(input, options)) parallelism.applySmartParallelism('download');
    });
    if (core.isDisposed || generation !== this.cancelGeneration) return undefined;
    if (isReady === false) controls.removeTask(taskId, 'download');
    return isReady;
  }

  /** Drops whatever is still on its way to the scheduler. */
  cancelIntakes(): void {
    this.cancelGeneration++;
    this.needs.contexts.batches.clear();
  }

  /** What is still being scheduled waits with the others. */
  pauseIntakes(): void {
    this.pauseGeneration++;
  }

  private async enqueueDownloadChunks(
    scheduler: DownloadScheduler,
    inputs: DownloadTaskInput[],
    options: AddTaskOptions,
    onDone: () => void,
  ): Promise<void> {
    const { cancelGeneration, pauseGeneration } = this;
    for (let start = 0; start < inputs.length; start += inputsAtOnce) {
      await new Promise(resolve => setTimeout(resolve));
      if (this.needs.core.isDisposed || cancelGeneration !== this.cancelGeneration) return;
      const isPaused = pauseGeneration !== this.pauseGeneration;
      try {
        scheduler.addTasks(
          inputs.slice(start, start + inputsAtOnce),
          isPaused ? { ...options, continueWhilePaused: false } : options,
        );
      } catch (error) {
        log.error('[TransferService] scheduleDownload: 分片入队失败', error);
      }
    }
    onDone();
  }
}

/** Several items, or a folder, come as one archive that the service makes. */
function packOf(taskId: string, items: Item[]): Pick<DownloadTaskInput, 'item' | 'packItems'> {
  const { parentKey } = items[0]!;
  const packItems = items.map(({ key, parentKey, name, isDir }) => ({ key, parentKey, name, isDir }));
  const name = translate('打包下载');
  return { item: { key: taskId, parentKey, name, isDir: false, size: 0, modifyTime: 0 }, packItems };
}
