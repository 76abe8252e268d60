import type { Account, Provider } from '../store/AccountTable';
import type { Store } from '../store/Store';
import { membership, type Tier } from './userInfo';

/** An empty one, without a name unless it is given. */
export function addAccount(provider: Provider, store: Store, name?: string, tier: Tier = 'none'): Account {
  const nick_name = name ?? `新用户${store.accounts.list().length + 1}`;
  return store.addAccount(provider, { ...membership(tier, store.clock.now()), nick_name, page_size: 500 });
}
