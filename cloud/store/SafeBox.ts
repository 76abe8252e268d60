import type { Clock } from '../Clock';
import type { ActivityTable } from './ActivityTable';
import type { Drive } from './Drive';
import type { GrantTable } from './GrantTable';
import type { InboxTable } from './InboxTable';
import type { LibraryTable } from './LibraryTable';
import { type DriveNode, type NodeTable, totalsOf } from './NodeTable';
import type { Rights } from './Rights';
import type { SafeBoxTable } from './SafeBoxTable';
import type { ShareTable } from './ShareTable';
import { newKey } from './secrets';

/**
 * What lies in the safe boxes, and the ways into them and out again. Each call happens whole or not at all. Who may come
 * in is asked before.
 */
export class SafeBox {
  constructor(
    private readonly needs: {
      drive: Drive;
      nodes: NodeTable;
      safeBoxes: SafeBoxTable;
      shares: ShareTable;
      inboxes: InboxTable;
      library: LibraryTable;
      activity: ActivityTable;
      grants: GrantTable;
      rights: Rights;
      clock: Clock;
      whole<T>(work: () => T): T;
    },
  ) {}

  create(uid: number, password: string): void {
    const { nodes, safeBoxes, clock, whole } = this.needs;
    const [root, main] = [newKey(), newKey()];
    const now = clock.now();
    whole(() => {
      const folder = { uid, is_dir: 1, created: now, modified: now, in_safe_box: 1 } as const;
      nodes.add({ ...folder, parent: '', name: root }, 0, root);
      nodes.add({ ...folder, parent: root, name: main }, 0, main);
      nodes.addTotals(root, { size: 0, files: 0, dirs: 1, subDirs: 1 }, 0);
      safeBoxes.add(uid, { root, main }, password);
    });
  }

  /** From the drive. Nothing there shows the files and folders any more, or leads to them. */
  moveIn(uid: number, keys: string[], target: string): void {
    const { drive, nodes, shares, inboxes, library, activity, grants, rights, whole } = this.needs;
    const folder = rights.folder('safe', uid, target);
    const moved = new Set<string>();
    whole(() => {
      for (const key of keys) {
        // Among search results a folder and a file in it can be selected together.
        if (moved.has(key)) continue;
        const node = drive.item(uid, key);
        const below = nodes.keysBelow(key);
        for (const each of below) moved.add(each);
        inboxes.endIn(below);
        shares.dropNodes(below);
        library.dropStars(below);
        activity.forgetNodes(below);
        grants.hideSent(below);
        nodes.setInSafeBox(below, 1);
        this.place(node, folder);
      }
    });
  }

  /** Into the drive. */
  moveOut(uid: number, keys: string[], target: string): void {
    const { drive, nodes, rights, whole } = this.needs;
    const folder = rights.folder('change', uid, target);
    whole(() => {
      for (const key of keys) {
        const node = drive.item(uid, key, 'safe');
        nodes.setInSafeBox(nodes.keysBelow(key), 0);
        this.place(node, folder);
      }
    });
  }

  /** For good: the bin would show the names. What is gone already counts as deleted. Answers how much it was. */
  remove(uid: number, key: string): { size: number; entries: number } {
    const { drive, nodes } = this.needs;
    if (!nodes.get(key)) return { size: 0, entries: 0 };
    const { size, files, dirs } = totalsOf(drive.item(uid, key, 'safe'));
    drive.erase(uid, [key], 'safe');
    return { size, entries: files + dirs };
  }

  /** Under another name if there is one already: a refusal would tell what lies in a locked box. */
  private place(node: DriveNode, folder: DriveNode): void {
    const { drive, nodes } = this.needs;
    const name = drive.freeName(folder.key, node.name, Boolean(node.is_dir));
    drive.changeIn(node, node.uid, change => {
      nodes.removeTotals(node.parent, totalsOf(node), change);
      nodes.place(node.key, folder.key, name, change);
      nodes.addTotals(folder.key, totalsOf(node), change);
    });
  }
}
