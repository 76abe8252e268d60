import type { TransferTaskSnapshot } from '../../../../common/transferTask';

/** Chooses the state that a row shows, and its controls. */
export type TransferActionsKind = 'running' | 'paused' | 'done' | 'failed';

/** A task as the list shows it. A row whose task stays the same stays the same object. */
export interface TransferRowModel {
  readonly id: string;
  readonly name: string;
  readonly dir: 'up' | 'down';
  /** How much is done, from 0 to 1. It is 1 only when the task is done. */
  readonly value: number;
  readonly etaSec?: number;
  readonly errorTip?: string;
  /** Only completed tasks have it. */
  readonly completedAt?: number;
  readonly actionsKind: TransferActionsKind;
  readonly fileSize: string;
  readonly fileExt?: string;
  readonly speedText: string;
  /** A folder, with its files as rows below it when it is expanded. */
  readonly isGroup?: true;
  readonly raw: TransferTaskSnapshot;
  readonly childCount?: number;
  readonly isExpanded?: boolean;
  /** Shown below its folder, so many levels deep. */
  readonly isChild?: true;
  readonly indentLevel?: number;
}

/** How fast tasks are, in bytes per second over the last few of them. What doesn't move has no speed. */
export interface TransferSpeedSample {
  byTask: ReadonlyMap<string, number>;
  uploadSpeed: number;
  downloadSpeed: number;
}

/** Whether a row is there to be started, paused or canceled. */
export interface TabActions {
  canStart: boolean;
  canPause: boolean;
  canCancel: boolean;
}

/** All that the transfer page shows. Folders count in none of the flags and labels, only their files do. */
export interface TransferViewModel {
  allTasks: readonly TransferRowModel[];
  uploading: readonly TransferRowModel[];
  completed: readonly TransferRowModel[];
  /** Of the tabs of uploads and downloads. */
  uploadRows: readonly TransferRowModel[];
  downloadRows: readonly TransferRowModel[];
  tabActions: Record<'upload' | 'download', TabActions>;
  /** Without the uploads that are pending. */
  tabCounts: Record<'upload' | 'download' | 'completed', number>;
  groupChildIds: ReadonlyMap<string, readonly string[]>;
  hasRunningTasks: boolean;
  /** Like the running ones, and those that are paused. */
  hasActiveTasks: boolean;
  hasFailedTasks: boolean;
  hasCompletedTasks: boolean;
  uploadHasRunningTasks: boolean;
  downloadHasRunningTasks: boolean;
  uploadOverviewLabel: string;
  downloadOverviewLabel: string;
  uploadOverviewDesc: string;
  downloadOverviewDesc: string;
  pendingUploadCount: number;
}
