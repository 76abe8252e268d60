import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';

const key = 'hb_search_history';
const longest = 10;

/** What the account has searched for, the latest first. */
export class SearchHistory {
  constructor(private readonly storage: Pick<UserScopedStorage, 'getString' | 'setString'>) {}

  read(): string[] {
    try {
      const stored: unknown = JSON.parse(this.storage.getString(key) ?? '[]');
      return Array.isArray(stored) ? stored.filter(entry => typeof entry === 'string') : [];
    } catch {
      return [];
    }
  }

  add(keyword: string): string[] {
    return this.write([keyword, ...this.read().filter(entry => entry !== keyword)].slice(0, longest));
  }

  /** Without the words that find one of these names. */
  forget(names: readonly string[]): string[] {
    const finds = (keyword: string) => names.some(name => name.toLowerCase().includes(keyword.toLowerCase()));
    return this.write(this.read().filter(keyword => !finds(keyword)));
  }

  clear(): string[] {
    return this.write([]);
  }

  private write(keywords: string[]): string[] {
    this.storage.setString(key, JSON.stringify(keywords));
    return keywords;
  }
}
