/*
 * Removes ended tasks from the lists of uploads, downloads and offline tasks, by outcome, by
 * selection or by length of history. Uploads and downloads go through `forget`, which first lets
 * go of what the tracker and the controls hold for a task and then drops the rows in one action.
 * Offline tasks are removed by their own service, and no row of theirs is dropped here.
 */
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { DownloadScheduler } from '../download/DownloadScheduler';
import type { TransferDirection } from '../model/records';
import type { OfflineDownloads } from '../offline/OfflineDownloads';
import { trimmedHistory } from '../persistence/trimHistory';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { bucketOf, type TransferState, transferActions } from '../transferSlice';
import type { TaskControls } from './TaskControls';
import type { TransferCore } from './TransferCore';

interface Needs {
  core: TransferCore;
  controls: TaskControls;
  tracker: TransferAttemptTracker;
  scheduler: DownloadScheduler;
  offline: OfflineDownloads;
  /** A failed task was removed by its user. */
  onTaskDismissed(taskId: string, journeyId?: string): void;
}

type Tasks = readonly TransferTaskSnapshot[];

const log = createLogger('TransferService');

/**
 * Canceled tasks are cleared along with the failed ones.
 */
const isFailed = ({ status }: TransferTaskSnapshot) => status === 'failed' || status === 'canceled';
const isCompleted = ({ status }: TransferTaskSnapshot) => status === 'completed';

/** Takes tasks from the list that have come to their end. */
export class ListClearing {
  constructor(private readonly needs: Needs) {}

  clearAllFailed(): void {
    const { onTaskDismissed, tracker, scheduler } = this.needs;
    const state = this.state();
    for (const direction of ['upload', 'download'] as const) {
      // A failed task for which the scheduler still expects more stays in the list.
      const failed = state[bucketOf(direction)].filter(
        task => isFailed(task) && !scheduler.hasMoreToCome(task.id),
      );
      // Must come before `forget`, which makes the tracker drop the task whose journey id is read
      // here. Canceled tasks are removed without being told as dismissed.
      for (const { id, status } of failed)
        if (status === 'failed') onTaskDismissed(id, tracker.getJourneyId(id));
      this.forget(direction, failed);
    }
    this.removeOffline(state.offline.filter(isFailed));
  }

  clearAllCompleted(): void {
    const { uploads, downloads, offline } = this.state();
    this.forget('upload', uploads.filter(isCompleted));
    this.forget('download', downloads.filter(isCompleted));
    this.removeOffline(offline.filter(isCompleted));
  }

  /** Those of the completed ones that are selected; a folder goes with all that lies in it. */
  clearSelected(ids: readonly string[]): void {
    const { uploads, downloads, offline } = this.state();
    const selected = new Set(ids);
    // Selected tasks that aren't completed are passed over without a word.
    const isMeant = (task: TransferTaskSnapshot) => selected.has(task.id) && isCompleted(task);
    this.forget('upload', uploads.filter(isMeant));
    const chosen = new Set(downloads.filter(isMeant).map(({ id }) => id));
    const below = new Set(this.needs.controls.allIn([...chosen]));
    // What lies in a chosen folder goes whatever its own status and whether or not it was
    // selected. Going by the list itself takes a file once, even if it was selected along with its
    // folder.
    this.forget(
      'download',
      downloads.filter(({ id }) => chosen.has(id) || below.has(id)),
    );
    this.removeOffline(offline.filter(isMeant));
  }

  /** The list keeps as many finished tasks as the next run would find. */
  trimHistory(direction: TransferDirection): void {
    const tasks = this.state()[bucketOf(direction)];
    // `trimmedHistory` gives the tasks that are to go, not those that stay.
    this.forget(direction, [...trimmedHistory(tasks)]);
  }

  /** Their rows go as the service answers. */
  removeOffline(tasks: Tasks): void {
    // Each removal runs on its own; one that fails is logged and doesn't stop the others.
    for (const { id } of tasks)
      this.needs.offline
        .remove(id)
        .catch(error => log.error(`[TransferService] removeOfflineTask(${id}) failed:`, error));
  }

  private forget(direction: TransferDirection, tasks: Tasks): void {
    const { controls, tracker, core } = this.needs;
    const ids = tasks.map(({ id }) => id);
    // Resources are let go while the rows still exist.
    for (const id of ids) {
      tracker.forgetTask(id);
      controls.cleanupTaskResources(id, direction);
    }
    // With nothing to remove there is no action, so the state doesn't change for nothing.
    if (ids.length) core.dispatch(transferActions.tasksRemoved({ ids, bucket: bucketOf(direction) }));
  }

  private state(): TransferState {
    return this.needs.core.getTransferStateView();
  }
}
