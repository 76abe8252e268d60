import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { countRows } from './countRows';
import { expandTransferGroups, groupChildren } from './expandTransferGroups';
import { type Folders, findFolders } from './foldersAround';
import { LiveRows } from './LiveRows';
import { orderAllTasks, orderCompleted, orderUploading } from './orderRows';
import { RowList } from './RowList';
import type { TransferSpeedSample } from './records';
import type { TaskRow } from './TaskRow';
import { selectTransferTabRows } from './tabRows';

type Rows = readonly TaskRow[];
type Lists = readonly (readonly TransferTaskSnapshot[])[];

/** All that holds until a task comes, goes or changes its state, or a folder is expanded. */
function layOut(rows: Rows, folders: Folders, expandedIds: ReadonlySet<string>) {
  const inOrder = (order: (rows: Rows, folders: Folders) => Rows) =>
    new LiveRows(() => expandTransferGroups(order(rows, folders), expandedIds));
  const allTasks = inOrder(orderAllTasks);
  const groups = Array.from(
    groupChildren(rows),
    ([id, children]) => [id, children.map(row => row.id)] as const,
  );
  return {
    lists: {
      allTasks,
      uploading: inOrder(orderUploading),
      completed: inOrder(orderCompleted),
      upload: new LiveRows(() => selectTransferTabRows(allTasks.read(), 'up')),
      download: new LiveRows(() => selectTransferTabRows(allTasks.read(), 'down')),
    },
    groupChildIds: new Map(groups),
    ...countRows(rows, folders, expandedIds),
  };
}

/**
 * The rows from one drawing to the next. Ten files that move cost ten new rows, however long the lists are; only when a
 * task comes, goes or changes its state, all is put into its order again.
 */
export class TransferRows {
  private readonly uploads = new RowList('up');
  private readonly downloads = new RowList('down');
  private readonly offline = new RowList('down');
  private expandedIds?: ReadonlySet<string>;
  private layout?: ReturnType<typeof layOut>;

  /** Takes the newest uploads, downloads and offline downloads. */
  follow(lists: Lists, sample: TransferSpeedSample, isVip: boolean, expandedIds: ReadonlySet<string>) {
    const { uploads, downloads, offline } = this;
    const changes = [uploads, downloads, offline].map((list, at) => list.follow(lists[at]!, sample, isVip));
    if (!this.layout || expandedIds !== this.expandedIds || changes.includes(undefined)) {
      const rows = uploads.rows.concat(downloads.rows, offline.rows);
      this.layout = layOut(rows, findFolders(lists), expandedIds);
      this.expandedIds = expandedIds;
    } else {
      const newer = changes.flatMap(rows => rows ?? []);
      for (const list of Object.values(this.layout.lists)) list.exchange(newer);
    }
    return this.layout;
  }
}
