import type { Fields } from '../../common/isRecord';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import type { FeedPage } from './feedSlice';
import type { RecentFeedDay } from './records';

const key = 'feed/recent-snapshot-v1';
const goodFor = 24 * 60 * 60 * 1000;
/** Reading it must not hold up the first frame. */
const longest = { snapshot: 256 * 1024, text: 8192, days: 31, entries: 500 };

interface FeedLocalStoreNeeds {
  storage: UserScopedStorage;
  /** Nobody sees files before the account's independent password is given. */
  canAccess(): boolean;
}

/** Keeps the last list of the account, to be shown while the next one is on its way. */
export class FeedLocalStore {
  constructor(private readonly needs: FeedLocalStoreNeeds) {}

  getDays(): FeedPage | undefined {
    if (!this.isOpen()) return undefined;
    const { storage } = this.needs;
    const text = storage.getString(key);
    if (text === undefined) return undefined;
    const snapshot = readSnapshot(text, storage.getUid());
    if (!snapshot) storage.removeKey(key);
    return snapshot;
  }

  /** Keeps the first of these lists that isn't too long. */
  saveDays(...lists: FeedPage[]): void {
    if (!this.isOpen()) return;
    const { storage } = this.needs;
    const uid = storage.getUid();
    const textOf = ({ days, serverVersion, finished }: FeedPage) =>
      JSON.stringify({ version: 1, uid, savedAt: Date.now(), days, serverVersion, finished });
    const text = lists.map(textOf).find(text => readSnapshot(text, uid));
    if (text) storage.setString(key, text);
    else storage.removeKey(key);
  }

  private isOpen(): boolean {
    return this.needs.storage.hasUid() && this.needs.canAccess();
  }
}

function readSnapshot(text: string, uid: string): FeedPage | undefined {
  if (text.length > longest.snapshot) return undefined;
  try {
    const { version, savedAt, ...snapshot } = JSON.parse(text);
    const { days, serverVersion, finished } = snapshot;
    const age = Date.now() - savedAt;
    const isGood =
      version === 1 &&
      snapshot.uid === uid &&
      age >= 0 &&
      age <= goodFor &&
      isText(serverVersion) &&
      typeof finished === 'boolean' &&
      areDays(days);
    return isGood ? { days, serverVersion, finished } : undefined;
  } catch {
    return undefined;
  }
}

type Check = (value: unknown) => boolean;

const isText: Check = value => typeof value === 'string' && value.length <= longest.text;
const isNumber: Check = value => Number.isFinite(value);
const isOptional =
  (check: Check): Check =>
  value =>
    value === undefined || check(value);

const fits = (record: Fields, fields: Record<string, Check>) =>
  Object.entries(fields).every(([name, check]) => check(record[name]));

const dayFields = {
  dayId: isNumber,
  dayServerVersion: isText,
  hasMore: isOptional(value => typeof value === 'boolean'),
  entries: Array.isArray,
};
const groupFields = {
  feedId: isText,
  feedType: isText,
  source: isText,
  feedCtime: isNumber,
  feedMtime: isNumber,
  totalCount: isNumber,
  files: Array.isArray,
};
const optionalTexts = 'thumbUrl feedType source signature valdrenDocsUrl pdirKey ppdirKey dirKey'.split(' ');
const itemFields = {
  kind: (kind: unknown) => kind === 'file' || kind === 'note' || kind === 'dir',
  entryId: isText,
  feedId: isText,
  name: isText,
  ctime: isNumber,
  mtime: isNumber,
  size: isOptional(isNumber),
  feedMtime: isOptional(isNumber),
  ...Object.fromEntries(optionalTexts.map(name => [name, isOptional(isText)])),
};

function areDays(days: Fields[]): days is RecentFeedDay[] & Fields[] {
  if (!Array.isArray(days) || days.length > longest.days) return false;
  if (!days.every(day => fits(day, dayFields))) return false;
  const entries = days.flatMap(day => day.entries as Fields[]);
  const groups = entries.filter(entry => entry.kind === 'aggregated-photos');
  if (!groups.every(group => fits(group, groupFields))) return false;
  const files = groups.flatMap(group => group.files as Fields[]);
  const items = entries.filter(entry => entry.kind !== 'aggregated-photos');
  return (
    entries.length + files.length <= longest.entries &&
    files.every(file => file.kind === 'file') &&
    [...items, ...files].every(item => fits(item, itemFields))
  );
}
