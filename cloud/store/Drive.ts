import type { Database } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { Refusal } from '../refusal';
import type { AccountTable } from './AccountTable';
import type { BinEntry, BinTable } from './BinTable';
import { freeName } from './freeName';
import type { UploadedFile } from './GrantTable';
import type { GroupTable } from './GroupTable';
import { type DriveNode, type NewNode, type NodeTable, totalsOf } from './NodeTable';
import { checkName } from './nodeName';
import type { Right, Rights } from './Rights';
import type { SafeBoxTable } from './SafeBoxTable';

const day = 24 * 60 * 60 * 1000;

/** What a user does with folders and files. Each call is one change: it happens whole or not at all. */
export class Drive {
  constructor(
    private readonly needs: {
      db: Database;
      accounts: AccountTable;
      nodes: NodeTable;
      bin: BinTable;
      groups: GroupTable;
      safeBoxes: SafeBoxTable;
      rights: Rights;
      clock: Clock;
    },
  ) {}

  /** From the main folder, the share group or what a link shows, down to the folder itself. */
  path(uid: number, key: string): DriveNode[] {
    const { rights, groups } = this.needs;
    const path: DriveNode[] = [];
    let folder: DriveNode | undefined = rights.folder('read', uid, key);
    for (; folder; folder = rights.find('read', uid, folder.parent)) path.unshift(folder);
    const { parent, share_group } = path[0]!;
    if (share_group) return [{ ...path[0]!, name: groups.get(share_group)!.name }, ...path.slice(1)];
    return parent ? path : path.slice(1);
  }

  /** Answers the folder of that name when there is one already. */
  createFolder(uid: number, parent: string, name: string, right: Right = 'add'): DriveNode {
    const { rights, nodes, clock } = this.needs;
    rights.folder(right, uid, parent);
    checkName(name);
    const there = nodes.childNamed(parent, name);
    if (there && !there.is_dir) throw new Refusal(1051);
    if (there) return there;
    const now = clock.now();
    return this.add({ uid, parent, name, is_dir: 1, created: now, modified: now });
  }

  add(node: NewNode, key?: string): DriveNode {
    const { nodes } = this.needs;
    const folder = nodes.get(node.parent)!;
    return this.changeIn(folder, node.uid, change => {
      const added = nodes.get(nodes.add({ ...node, ...placeIn(folder, node.uid) }, change, key))!;
      nodes.addTotals(node.parent, totalsOf(added), change);
      return added;
    });
  }

  /** Many entries for one folder, none of which it has yet. Answers their keys. */
  addAll(uid: number, parent: string, entries: Omit<NewNode, 'uid' | 'parent'>[]): string[] {
    const { nodes } = this.needs;
    const folder = nodes.get(parent)!;
    return this.changeIn(folder, uid, change => {
      const totals = { size: 0, files: 0, dirs: 0, subDirs: 0 };
      const keys = entries.map(entry => {
        totals.size += entry.size ?? 0;
        totals.files += entry.is_dir ? 0 : 1;
        totals.dirs += entry.is_dir;
        totals.subDirs += entry.is_dir;
        return nodes.add({ ...entry, ...placeIn(folder, uid) }, change);
      });
      nodes.addTotals(parent, totals, change);
      return keys;
    });
  }

  /** The time stays, so that the entry keeps its place in listings. */
  rename(uid: number, key: string, name: string, right: Right = 'change'): DriveNode {
    const { nodes } = this.needs;
    const node = this.item(uid, key, right);
    checkName(name);
    if (name === node.name) return node;
    if (nodes.childNamed(node.parent, name)) throw new Refusal(1051);
    this.changeIn(node, uid, change => nodes.place(key, node.parent, name, change));
    return { ...node, name };
  }

  /** Which name an uploaded file gets, and the file of this name that is its own content or makes way for it. */
  spotFor(uid: number, file: UploadedFile): { name: string; there?: DriveNode } {
    const { rights, nodes } = this.needs;
    const { parent, size, replaces } = file;
    const folder = rights.folder(rightTo(file), uid, parent);
    checkName(file.name);
    const named = (name: string) => nodes.childNamed(parent, name);
    const isOther = (name: string) => {
      const there = named(name);
      return there !== undefined && !isContentOf(there, file);
    };
    const name = replaces ? file.name : freeName(file.name, false, isOther);
    const there = named(name);
    // In place of an online document the file could only be looked at, never be downloaded.
    if (there?.is_dir || there?.doc_type) throw new Refusal(1051);
    this.checkRoom(folder.uid, there && isContentOf(there, file) ? 0 : size - (there?.size ?? 0));
    return { name, there };
  }

  /** Lists an uploaded file. The one that it replaces keeps its key. */
  place(
    uid: number,
    file: UploadedFile & { created: number; file_id?: string },
    { name, there } = this.spotFor(uid, file),
  ): DriveNode {
    const { nodes } = this.needs;
    const { parent, sha, size, created, file_id: key } = file;
    if (there && isContentOf(there, file)) return there;
    if (there) {
      this.setContent(uid, there.key, { sha, size }, created, rightTo(file));
      return nodes.get(there.key)!;
    }
    const isFree = key !== undefined && !nodes.get(key);
    return this.add(
      { uid, parent, name, is_dir: 0, sha, size, created, modified: created },
      isFree ? key : undefined,
    );
  }

  setContent(
    uid: number,
    key: string,
    content: { sha: string; size: number },
    modified = this.needs.clock.now(),
    right: Right = 'add',
  ): void {
    const { nodes } = this.needs;
    const node = this.item(uid, key, right);
    const size = content.size - node.size;
    this.checkRoom(node.uid, size);
    this.changeIn(node, uid, change => {
      nodes.setContent(key, { ...content, modified }, change);
      nodes.addTotals(node.parent, { size, files: 0, dirs: 0, subDirs: 0 }, change);
    });
  }

  setInbox(uid: number, key: string, inbox: string | null): void {
    this.item(uid, key);
    this.change(uid, change => this.needs.nodes.setInbox(key, inbox, change));
  }

  /** All or nothing. */
  move(uid: number, keys: string[], target: string, right: Right = 'change'): void {
    const { rights, nodes } = this.needs;
    rights.folder(right, uid, target);
    const above = this.keysAbove(target);
    this.change(uid, change => {
      for (const key of keys) {
        const node = this.item(uid, key, right);
        if (node.parent === target) continue;
        if (above.has(key)) throw new Refusal(1020);
        if (nodes.childNamed(target, node.name)) throw new Refusal(1051);
        nodes.removeTotals(node.parent, totalsOf(node), change);
        nodes.place(key, target, node.name, change);
        nodes.addTotals(target, totalsOf(node), change);
      }
    });
  }

  /** Answers the copy. */
  copy(uid: number, key: string, target: string): DriveNode {
    const { rights, nodes } = this.needs;
    const folder = rights.folder('change', uid, target);
    const node = this.item(uid, key);
    if (this.keysAbove(target).has(key)) throw new Refusal(1020);
    if (nodes.childNamed(target, node.name)) throw new Refusal(1051);
    return this.copyInto(folder, node, uid);
  }

  /** For callers who know that the account may read the one and add to the other, and that the name is free. */
  copyInto(folder: DriveNode, node: DriveNode, by: number, name = node.name): DriveNode {
    const { clock, nodes } = this.needs;
    this.checkRoom(folder.uid, node.size);
    const { is_dir, sha, doc_type, size, taken } = node;
    const now = clock.now();
    return this.changeIn(folder, by, change => {
      const key = nodes.add(
        {
          ...placeIn(folder, by),
          name,
          is_dir,
          created: now,
          modified: now,
          taken,
          ...(sha && { sha }),
          ...(doc_type && { doc_type }),
          ...(!is_dir && { size }),
        },
        change,
      );
      if (is_dir) {
        nodes.copyBelow(node.key, nodes.get(key)!, change);
        const { size, files, dirs } = totalsOf(node);
        nodes.addTotals(key, { size, files, dirs: dirs - 1, subDirs: node.sub_dir_count }, change);
        nodes.addTotals(folder.key, { size: 0, files: 0, dirs: 1, subDirs: 1 }, change);
      } else {
        nodes.addTotals(folder.key, totalsOf(node), change);
      }
      return nodes.get(key)!;
    });
  }

  /** Into the recycle bin. What is gone already counts as deleted. */
  remove(uid: number, keys: string[]): void {
    const { clock, accounts, rights, nodes, bin } = this.needs;
    const now = clock.now();
    const expires = now + accounts.daysInBin(uid) * day;
    this.change(uid, change => {
      for (const key of keys) {
        if (!rights.find('read', uid, key)) continue;
        const node = this.item(uid, key);
        nodes.removeTotals(node.parent, totalsOf(node), change);
        nodes.putInBin(key);
        bin.add(uid, key, now, expires);
      }
    });
  }

  /** For good. */
  erase(uid: number, keys: string[], right: Right): void {
    const { db, nodes } = this.needs;
    db.transaction(() => {
      for (const key of keys) {
        const node = this.item(uid, key, right);
        this.changeIn(node, uid, change => {
          nodes.removeTotals(node.parent, totalsOf(node), change);
          nodes.drop(key);
        });
      }
    })();
  }

  recycled(uid: number, start: number, count: number): BinEntry[] {
    const { bin, clock } = this.needs;
    this.clear(uid, bin.expired(uid, clock.now()));
    return bin.list(uid, start, count);
  }

  /** By the bin's key or the entry's own. Answers the name it has now. */
  restore(uid: number, key: string, target: string): string {
    const { rights, bin, nodes } = this.needs;
    const folder = rights.folder('change', uid, target);
    const entry = bin.find(uid, key);
    if (!entry) throw new Refusal(1020);
    this.checkRoom(folder.uid, entry.size);
    const name = this.freeName(target, entry.name, Boolean(entry.is_dir));
    this.change(uid, change => {
      bin.drop(entry.key);
      nodes.place(entry.key, target, name, change);
      nodes.takeFromBin(entry.key);
      nodes.addTotals(target, totalsOf(entry), change);
    });
    return name;
  }

  /** For good. What is gone already counts as cleared. */
  clear(uid: number, keys: string[]): void {
    const { db, bin, nodes } = this.needs;
    db.transaction(() => {
      for (const key of keys) {
        const entry = bin.find(uid, key);
        if (!entry) continue;
        bin.drop(entry.key);
        nodes.dropFromBin(entry.key);
      }
    })();
  }

  freeName(parent: string, name: string, isDir: boolean): string {
    return freeName(name, isDir, taken => this.needs.nodes.childNamed(parent, taken) !== undefined);
  }

  /** Nothing when there is more than the account may have, as after the end of a membership. */
  freeSpace(uid: number): number {
    const { accounts, nodes } = this.needs;
    const { root, info } = accounts.get(uid)!;
    return Math.max(0, info.total_space - nodes.sizeOf(root) - this.sizeBeside(uid));
  }

  /** What the account has outside its drive: its own groups and the safe box. */
  sizeBeside(uid: number): number {
    const { groups, nodes, safeBoxes } = this.needs;
    return groups.size(uid) + nodes.sizeOf(safeBoxes.get(uid)?.root ?? '');
  }

  private checkRoom(uid: number, grows: number): void {
    if (grows > this.freeSpace(uid)) throw new Refusal(1053);
  }

  /** One change of the account to which the folder or file belongs. Its group, if any, notes who has made it. */
  changeIn<T>({ uid, share_group }: DriveNode, by: number, work: (change: number) => T): T {
    return this.change(uid, change => {
      if (share_group) this.needs.groups.touch(share_group, by);
      return work(change);
    });
  }

  private change<T>(uid: number, work: (change: number) => T): T {
    const { db, accounts } = this.needs;
    return db.transaction(() => work(accounts.nextChange(uid)))();
  }

  /** A node that its user may move about: not one of the top folders. */
  item(uid: number, key: string, right: Right = 'change'): DriveNode {
    const { rights, safeBoxes, accounts } = this.needs;
    const node = rights.find(right, uid, key);
    const top = right === 'safe' ? safeBoxes.get(uid) : accounts.get(uid);
    if (!node?.parent || key === top?.main) throw new Refusal(1020);
    return node;
  }

  private keysAbove(folder: string): Set<string> {
    const keys = new Set<string>();
    for (let key = folder; key; key = this.needs.nodes.get(key)?.parent ?? '') keys.add(key);
    return keys;
  }
}

const rightTo = ({ in_safe_box }: UploadedFile): Right => (in_safe_box ? 'safe' : 'add');

const isContentOf = ({ sha, doc_type }: DriveNode, file: UploadedFile) => sha === file.sha && !doc_type;

/** In a share group everything is its owner's, whoever adds it. */
const placeIn = ({ uid, key, share_group, in_safe_box }: DriveNode, by: number) => ({
  uid,
  parent: key,
  share_group,
  in_safe_box,
  added_by: share_group ? by : null,
});
