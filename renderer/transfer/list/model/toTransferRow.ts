import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../../common/transferTask';
import { extOfName } from '../../../foundation/helpers/fileTypes';
import { formatTransferSize } from './formatTransfer';
import type { TransferActionsKind, TransferRowModel } from './records';
import { transferSpeedText } from './transferSpeedText';

const actionsKinds: Record<TransferTaskStatus, TransferActionsKind> = {
  preparing: 'running',
  queued: 'running',
  running: 'running',
  paused: 'paused',
  done: 'done',
  completed: 'done',
  failed: 'failed',
  canceled: 'failed',
};

interface RowOptions {
  isVip?: boolean;
  /** What a folder still takes, as far as its progress tells. */
  dirEtaSec?: number;
}

/** Where a row stands among the folders. */
type RowPlace = Pick<TransferRowModel, 'childCount' | 'isExpanded' | 'isChild' | 'indentLevel'>;

const nowhere: RowPlace = {};

/** Works out its texts when they are drawn: of 50,000 rows that is a few. */
export class TaskRow implements TransferRowModel {
  /** This row as it was shown last. */
  private shown: TaskRow = this;

  constructor(
    readonly raw: TransferTaskSnapshot,
    readonly dir: TransferRowModel['dir'],
    private readonly speed: number | undefined,
    private readonly options: RowOptions,
    private readonly place = nowhere,
  ) {}

  isMadeOf(speed: number | undefined, { isVip, dirEtaSec }: RowOptions): boolean {
    const { options } = this;
    return this.speed === speed && options.isVip === isVip && options.dirEtaSec === dirEtaSec;
  }

  /** The row at its place: the same object until one of both changes. */
  at(place: RowPlace): TaskRow {
    const last = this.shown.place;
    const isThere =
      last === place ||
      (last.childCount === place.childCount &&
        last.isExpanded === place.isExpanded &&
        last.indentLevel === place.indentLevel);
    if (!isThere) this.shown = new TaskRow(this.raw, this.dir, this.speed, this.options, place);
    return this.shown;
  }

  /** The row at the place of another. */
  like(other: TaskRow): TaskRow {
    return this.at(other.place);
  }

  get id() {
    return this.raw.id;
  }

  get name() {
    return this.raw.name;
  }

  get value() {
    const { status, loadedBytes, totalBytes } = this.raw;
    if (status === 'done' || status === 'completed') return 1;
    return totalBytes > 0 ? Math.min(1, Math.max(0, loadedBytes / totalBytes)) : 0;
  }

  get etaSec() {
    const { isDir, loadedBytes, totalBytes } = this.raw;
    const { speed = 0, options } = this;
    const { dirEtaSec = 0 } = options;
    if (isDir && dirEtaSec > 0) return Math.round(dirEtaSec);
    return speed > 0 && totalBytes > loadedBytes ? Math.round((totalBytes - loadedBytes) / speed) : undefined;
  }

  get errorTip() {
    return this.raw.errorMessage ?? undefined;
  }

  get completedAt() {
    const { status, completedAt, createdAt } = this.raw;
    return status === 'completed' ? (completedAt ?? createdAt) : undefined;
  }

  get actionsKind() {
    return actionsKinds[this.raw.status];
  }

  get fileSize() {
    return formatTransferSize(this.raw.totalBytes);
  }

  get fileExt() {
    return extOfName(this.raw.name);
  }

  get speedText() {
    return transferSpeedText({ ...this.raw, bytesPerSec: this.speed }, this.options.isVip);
  }

  get isGroup() {
    return this.raw.isDir || undefined;
  }

  get childCount() {
    return this.place.childCount;
  }

  get isExpanded() {
    return this.place.isExpanded;
  }

  get isChild() {
    return this.place.isChild;
  }

  get indentLevel() {
    return this.place.indentLevel;
  }
}

/** Without a sampled speed, the task's own one counts. */
export const toTransferRow = (
  task: TransferTaskSnapshot,
  dir: TransferRowModel['dir'],
  sampledSpeed = task.bytesPerSec,
  options: RowOptions = {},
): TaskRow => new TaskRow(task, dir, sampledSpeed, options);
