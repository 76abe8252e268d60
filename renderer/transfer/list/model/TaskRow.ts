import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../../common/transferTask';
import { extOfName } from '../../../foundation/helpers/fileTypes';
import { failureTextOf } from '../../model/failures';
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

/** Where a row stands among the folders. */
type RowPlace = Pick<TransferRowModel, 'childCount' | 'isExpanded' | 'isChild' | 'indentLevel'>;

const nowhere: RowPlace = {};

const mostUndone = 0.99;

/** Works out its texts when they are drawn: of 50,000 rows that is a few. */
export class TaskRow implements TransferRowModel {
  /** This row as it was shown last. */
  private shown: TaskRow = this;

  constructor(
    readonly raw: TransferTaskSnapshot,
    readonly dir: TransferRowModel['dir'],
    /** None while nothing moves. */
    private readonly speed?: number,
    private readonly isVip = true,
    private readonly place = nowhere,
  ) {}

  isMadeOf(speed: number | undefined, isVip: boolean): boolean {
    return this.speed === speed && this.isVip === isVip;
  }

  /** The row at its place: the same object until one of both changes. */
  at(place: RowPlace): TaskRow {
    const last = this.shown.place;
    const isThere =
      last === place ||
      (last.childCount === place.childCount &&
        last.isExpanded === place.isExpanded &&
        last.indentLevel === place.indentLevel);
    if (!isThere) this.shown = new TaskRow(this.raw, this.dir, this.speed, this.isVip, place);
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
    // All bytes may have gone, and the service not have said yet that it has them.
    return totalBytes > 0 ? Math.min(mostUndone, Math.max(0, loadedBytes / totalBytes)) : 0;
  }

  get etaSec() {
    const { loadedBytes, totalBytes } = this.raw;
    const { speed = 0 } = this;
    return speed > 0 && totalBytes > loadedBytes ? Math.round((totalBytes - loadedBytes) / speed) : undefined;
  }

  get errorTip() {
    return failureTextOf(this.raw);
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
    return transferSpeedText({ ...this.raw, bytesPerSec: this.speed }, this.isVip);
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
