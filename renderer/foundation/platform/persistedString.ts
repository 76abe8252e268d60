import { createPageStorage } from './pageStorage';
import { findPlatform } from './registry';

/** For pages without an adapter; elsewhere, a value that is found here moves to the host. */
const pageStorage = createPageStorage();

/** A text that outlives the page, the same for all accounts. */
export function readPersistedString(key: string): string | undefined {
  const storage = findPlatform()?.storage;
  const held = storage?.getString(key);
  if (held !== undefined) return held;
  const older = pageStorage.getString(key);
  if (older !== undefined) storage?.setString(key, older);
  return older;
}

export function writePersistedString(key: string, text: string): void {
  (findPlatform()?.storage ?? pageStorage).setString(key, text);
}

export function removePersistedString(key: string): void {
  findPlatform()?.storage.removeKey(key);
  pageStorage.removeKey(key);
}
