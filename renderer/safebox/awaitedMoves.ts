import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import type { DriveItem } from './api/SafeBoxApi';

const storageKey = 'safebox/awaited-moves';

type AwaitedItem = Pick<DriveItem, 'key' | 'name'>;
type Storage = Pick<UserScopedStorage, 'getString' | 'setString'>;

/** A damaged entry counts as an empty one. */
export function readMoves<Item>(storage: Pick<Storage, 'getString'>, key: string, uid?: string): Item[] {
  try {
    const stored: unknown = JSON.parse(storage.getString(key, uid) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/** Items that wait for uploads before they move into the safe box. After a start: those that the last run has left waiting. */
export const readAwaited = (storage: Storage): AwaitedItem[] => readMoves(storage, storageKey);

export function forgetAwaited(storage: Storage, items: readonly AwaitedItem[]): void {
  const others = readAwaited(storage).filter(({ key }) => !items.some(item => item.key === key));
  storage.setString(storageKey, JSON.stringify(others));
}

/** Remembers the items for as long as they wait. */
export async function rememberAwaited<Result>(
  storage: Storage,
  items: readonly AwaitedItem[],
  wait: Promise<Result>,
): Promise<Result> {
  // Some may have been asked for before.
  forgetAwaited(storage, items);
  const all = [...readAwaited(storage), ...items.map(({ key, name }) => ({ key, name }))];
  storage.setString(storageKey, JSON.stringify(all));
  return wait.finally(() => forgetAwaited(storage, items));
}
