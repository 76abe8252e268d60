import { readListRecord } from './collectEditReferences';
import { accountFolderHash, addReferences, type EditReferences, newEditReferences } from './editReferences';

interface Observed {
  folder: string;
  references: EditReferences;
  /** Copies that some list named, for whatever reason. */
  named: Set<string>;
  isUnreadable: boolean;
}

/**
 * What the transfer lists that pages read or wrote in this run have named. Pages may still work with a task that the
 * stored lists no longer have.
 */
export class ObservedTransferLists {
  private readonly accounts = new Map<string, Observed>();

  observeTransferListValue(key: string, value: string | undefined): void {
    const [, uid, chunk] = /^transfer_tasks_(.+?)(:a\d+)?$/s.exec(key) ?? [];
    if (!uid || (value === undefined && !chunk)) return;
    const observed = this.of(uid);
    if (observed.isUnreadable || (value !== undefined && !namesMore(observed, value))) return;
    try {
      const record = readListRecord(value);
      addReferences(observed.references, observed.folder, record, record.v !== 2);
    } catch {
      observed.isUnreadable = true;
    }
  }

  /** False when a list of the account could not be read. */
  mergeObservedEditReferences(uid: string, references: EditReferences): boolean {
    const { isUnreadable, references: seen } = this.of(uid);
    for (const id of seen.work) references.work.add(id);
    for (const id of seen.snapshots) references.snapshots.add(id);
    return !isUnreadable;
  }

  private of(uid: string): Observed {
    const known = this.accounts.get(uid);
    if (known) return known;
    const observed = {
      folder: accountFolderHash(uid),
      references: newEditReferences(),
      named: new Set<string>(),
      isUnreadable: false,
    };
    this.accounts.set(uid, observed);
    return observed;
  }
}

/** Lists of tens of thousands of tasks are written every few seconds: they are parsed only for a new copy. */
function namesMore({ folder, named }: Observed, text: string): boolean {
  const before = named.size;
  for (let at = text.indexOf(folder); at >= 0; at = text.indexOf(folder, at + 1)) {
    const [id] = /[\da-f-]{36}/.exec(text.slice(at + folder.length, at + folder.length + 40)) ?? [];
    if (id) named.add(id);
  }
  return named.size > before;
}
