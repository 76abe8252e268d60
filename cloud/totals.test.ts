import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { addAccount } from './accounts/addAccount';
import { Refusal } from './refusal';
import type { Account } from './store/AccountTable';
import { type DriveNode, type Totals, totalsOf } from './store/NodeTable';
import { Store } from './store/Store';

/** The same numbers at each run. */
function numbersFrom(seed: number) {
  let last = seed;
  return (below: number) => {
    last = (last * 48271) % 2147483647;
    return last % below;
  };
}

/** All that lies in drives, groups and safe boxes, and the totals of the folders: as kept, and as counted. */
function look({ nodes, groups, safeBoxes }: Store, users: Account[]) {
  const all: DriveNode[] = [];
  const [kept, counted]: [Totals[], Totals[]] = [[], []];
  const count = (node: DriveNode): Totals => {
    all.push(node);
    if (!node.is_dir) return totalsOf(node);
    const below = nodes.children(node.key).map(count);
    const sum = (name: keyof Totals) => below.reduce((total, each) => total + each[name], 0);
    const total = { size: sum('size'), files: sum('files'), dirs: sum('dirs') + 1 };
    kept.push({ ...totalsOf(node), subDirs: node.sub_dir_count });
    counted.push({ ...total, subDirs: sum('subDirs') });
    return { ...total, subDirs: 1 };
  };
  for (const { uid, root } of users) {
    const own = groups.of(uid).filter(group => group.uid === uid);
    const tops = [root, safeBoxes.get(uid)!.root, ...own.map(({ key }) => key)];
    for (const key of tops) count(nodes.get(key)!);
  }
  return { all, kept, counted };
}

test('after hundreds of random steps in drives, groups and safe boxes, all totals are right, and a restart changes nothing', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-totals-'));
  const store = new Store(folder);
  const { drive, blobs, clock, groups, shareGroups, safeBox, bin } = store;
  const users = [0, 1, 2].map(() => addAccount('tolvo', store));
  for (const { uid } of users) safeBox.create(uid, '');
  const random = numbersFrom(7);
  const pick = <Item>(items: readonly Item[]) => items[random(items.length)];

  let now = look(store, users);
  const step = () => {
    const { uid } = pick(users)!;
    const keyOf = (nodes: readonly { key: string }[]) => pick(nodes)?.key ?? '';
    const [own, shared, safe] = (['change', 'tidy', 'safe'] as const).map(right =>
      now.all.filter(({ key }) => store.rights.find(right, uid, key)),
    ) as [DriveNode[], DriveNode[], DriveNode[]];
    const isDir = (node: DriveNode) => node.is_dir === 1;
    const [dir, sharedDir, safeDir] = [own, shared, safe].map(all => keyOf(all.filter(isDir))) as [
      string,
      string,
      string,
    ];
    const [one, other, sharedOne, safeOne] = [keyOf(own), keyOf(own), keyOf(shared), keyOf(safe)];
    const group = keyOf(groups.of(pick(users)!.uid));
    const deleted = keyOf(bin.list(uid, 0, 9));
    const name = pick(['a', 'b', 'c', 'd'])!;
    const size = random(5);
    const file = { name, size, sha: blobs.add('x'.repeat(size)), created: clock.now() };
    const steps = [
      () => drive.place(uid, { ...file, parent: dir, replaces: 0 }),
      () => drive.place(uid, { ...file, parent: sharedDir, replaces: 1 }),
      () => drive.createFolder(uid, pick([dir, sharedDir])!, name),
      () => drive.rename(uid, one, name),
      () => drive.move(uid, [one, other], dir),
      () => drive.copy(uid, one, dir),
      () => drive.remove(uid, [one, other]),
      () => drive.restore(uid, deleted, dir),
      () => drive.clear(uid, [deleted]),
      () => shareGroups.create(uid, name),
      () => group && groups.addMember(group, uid, clock.now()),
      () => random(4) || shareGroups.leave(uid, group),
      () => shareGroups.rename(uid, sharedOne, name),
      () => shareGroups.remove(uid, [sharedOne]),
      () => shareGroups.copyIn(uid, [one, other], sharedDir),
      () => shareGroups.copyOut(uid, [sharedOne], dir),
      () => drive.place(uid, { ...file, parent: safeDir, replaces: 1, in_safe_box: 1 }),
      () => drive.createFolder(uid, safeDir, name, 'safe'),
      () => drive.move(uid, [safeOne, keyOf(safe)], safeDir, 'safe'),
      () => safeBox.moveIn(uid, [one, other], safeDir),
      () => safeBox.moveOut(uid, [safeOne], dir),
      () => random(4) || safeBox.remove(uid, safeOne),
    ];
    pick(steps)!();
  };
  for (let steps = 0; steps < 300; steps++) {
    try {
      step();
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
    }
    now = look(store, users);
    expect(now.kept).toEqual(now.counted);
    const isAstray = ({ parent, in_safe_box }: DriveNode) =>
      parent && store.nodes.get(parent)?.in_safe_box !== in_safe_box;
    expect(now.all.filter(isAstray)).toEqual([]);
  }
  store.close();
  const again = new Store(folder);
  expect(look(again, users)).toEqual(now);
  again.close();
  rmSync(folder, { recursive: true });
});
