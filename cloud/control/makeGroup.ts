import type { DriveNode } from '../store/NodeTable';
import type { Store } from '../store/Store';

/** A share group of all accounts, with a copy of what lies in the folder. Answers its key. */
export function makeGroup(name: string, folder: DriveNode, store: Store): string {
  const { accounts, groups, nodes, shareGroups, clock } = store;
  return store.whole(() => {
    const key = shareGroups.create(folder.uid, name);
    for (const { uid } of accounts.list()) groups.addMember(key, uid, clock.now());
    const entries = nodes.children(folder.key).map(node => node.key);
    shareGroups.copyIn(folder.uid, entries, key);
    return key;
  });
}
