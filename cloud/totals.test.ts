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

/** All that lies in drives and groups, and the totals of the folders: as kept, and as counted. */
function look({ nodes, groups }: Store, users: Account[]) {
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
    for (const key of [root, ...own.map(({ key }) => key)]) count(nodes.get(key)!);
  }
  return { all, kept, counted };
}

test('after hundreds of random steps in drives and groups, all totals are right, and a restart changes nothing', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-totals-'));
  const store = new Store(folder);
  const { drive, blobs, clock, groups, shareGroups, bin } = store;
  const users = [0, 1, 2].map(() => addAccount('tolvo', store));
  const random = numbersFrom(7);
  const pick = <Item>(items: readonly Item[]) => items[random(items.length)];

  let now = look(store, users);
  const step = () => {
    const { uid } = pick(users)!;
    const keyOf = (nodes: readonly { key: string }[]) => pick(nodes)?.key ?? '';
    const [own, shared] = (['change', 'tidy'] as const).map(right =>
      now.all.filter(({ key }) => store.rights.find(right, uid, key)),
    ) as [DriveNode[], DriveNode[]];
    const isDir = (node: DriveNode) => node.is_dir === 1;
    const [dir, sharedDir] = [keyOf(own.filter(isDir)), keyOf(shared.filter(isDir))];
    const [one, other, sharedOne] = [keyOf(own), keyOf(own), keyOf(shared)];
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
  }
  store.close();
  const again = new Store(folder);
  expect(look(again, users)).toEqual(now);
  again.close();
  rmSync(folder, { recursive: true });
});
