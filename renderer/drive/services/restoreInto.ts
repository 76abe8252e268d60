import { ApiError, mapServerError, RequestProtocolError } from '../../foundation/errors';
import { failureText } from '../../foundation/network/failureText';
import type { DiskApi } from '../api/DiskApi';
import { listWholeDir } from '../listing/listWholeDir';
import type { RecycleItem } from '../records';

const folderGoneCodes = [1019, 1119, 1120, 210104];
const notInBinCode = 1020;

export interface RestoreOutcome {
  restored: RecycleItem[];
  /** Those of them that went to the main folder, since theirs is gone. */
  inMainFolder: RecycleItem[];
  /** One text for each item that isn't back. */
  failures: string[];
}

type Api = Pick<DiskApi, 'restoreRecycle' | 'listDirIncremental'>;

/** Puts deleted items back into a folder, or into the main one when that folder is gone. */
export async function restoreInto(
  api: Api,
  items: RecycleItem[],
  dirKey: string | undefined,
  mainDirKey: string | undefined,
): Promise<RestoreOutcome> {
  const outcome: RestoreOutcome = { restored: [], inMainFolder: [], failures: [] };
  const refused = new Map<RecycleItem, { retcode: number; retmsg?: string }>();
  try {
    const results = await resultsByKey(api, items, dirKey);
    for (const item of items) {
      const result = results.get(item.recycleKey || item.key);
      if (result?.retcode) refused.set(item, result);
      else outcome.restored.push(item);
    }
  } catch (error) {
    if (error instanceof RequestProtocolError && folderGoneCodes.includes(error.ret)) {
      for (const item of items) refused.set(item, { retcode: error.ret });
    } else {
      // An answer that got lost says nothing about what was done.
      const there = error instanceof ApiError ? await itemsIn(api, dirKey ?? mainDirKey, items) : [];
      if (there.length < items.length) throw error;
      outcome.restored.push(...there);
    }
  }

  const codeOf = (item: RecycleItem) => refused.get(item)?.retcode ?? 0;
  const homeless = dirKey ? items.filter(item => folderGoneCodes.includes(codeOf(item))) : [];
  if (homeless.length) {
    const second = await restoreInto(api, homeless, undefined, mainDirKey).catch(error => ({
      restored: [],
      failures: homeless.map(() => failureText(error)),
    }));
    outcome.restored.push(...second.restored);
    outcome.inMainFolder.push(...second.restored);
    outcome.failures.push(...second.failures);
    for (const item of homeless) refused.delete(item);
  }

  // A request that was sent twice on its way finds the bin without them.
  const missing = items.filter(item => codeOf(item) === notInBinCode);
  for (const item of await itemsIn(api, dirKey ?? mainDirKey, missing)) {
    outcome.restored.push(item);
    refused.delete(item);
  }
  for (const { retcode, retmsg } of refused.values()) {
    outcome.failures.push(mapServerError(retcode, retmsg).message);
  }
  return outcome;
}

async function resultsByKey(api: Api, items: RecycleItem[], dirKey: string | undefined) {
  const placed = items.map(item => ({ ...item, srcParentKey: dirKey }));
  const { dirResults, fileResults } = await api.restoreRecycle({ items: placed });
  return new Map([...dirResults, ...fileResults].map(result => [result.recycleKey, result]));
}

/** Those of the items that the folder holds, as far as it can be read. */
async function itemsIn(
  api: Api,
  dirKey: string | undefined,
  items: readonly RecycleItem[],
): Promise<RecycleItem[]> {
  if (!dirKey || !items.length) return [];
  const absent = new Set(items.map(item => item.key));
  const look = ({ page }: { page: { key: string }[] }) => {
    for (const { key } of page) absent.delete(key);
    return absent.size === 0;
  };
  await listWholeDir(api, { dirKey, onPage: look }).catch(() => {});
  return items.filter(item => !absent.has(item.key));
}
