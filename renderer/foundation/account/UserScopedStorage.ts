import { createContext, useContext } from 'react';
import type { PlatformStorage } from '../platform/PlatformAdapter';

const nobody = '_anonymous_';

/** Texts that outlive the page and belong to the signed-in account. */
export class UserScopedStorage {
  private uid = nobody;

  constructor(private readonly backing: PlatformStorage) {}

  setUid(uid: string): void {
    this.uid = uid || nobody;
  }

  getUid(): string {
    return this.uid;
  }

  hasUid(): boolean {
    return this.uid !== nobody;
  }

  scopedKey(key: string, uid = this.uid): string {
    return `u/${uid}/${key}`;
  }

  getString(key: string, uid = this.uid): string | undefined {
    return this.backing.getString(this.scopedKey(key, uid));
  }

  setString(key: string, text: string, uid = this.uid): void {
    this.backing.setString(this.scopedKey(key, uid), text);
  }

  removeKey(key: string, uid = this.uid): void {
    this.backing.removeKey(this.scopedKey(key, uid));
  }

  /** Whether all entries whose keys begin so would outlive the client. */
  isKept(beginning: string, uid = this.uid): boolean {
    return this.backing.isKept?.(this.scopedKey(beginning, uid)) ?? true;
  }
}

export const UserScopedStorageContext = createContext<UserScopedStorage | undefined>(undefined);

export const useUserScopedStorage = () => useContext(UserScopedStorageContext);
