import { goneFolderCodes } from '../../../common/wire/goneFolderCodes';
import { ApiError, mapServerError, RequestProtocolError } from '../../foundation/errors';
import { failureText } from '../../foundation/network/failureText';
import type { DiskApi } from '../api/DiskApi';
import { listWholeDir } from '../listing/listWholeDir';
import type { RecycleItem } from '../records';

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
  const place = dirKey ?? mainDirKey;
  const answers = await ask(api, items, dirKey, place);
  const withCode = (codes: readonly number[]) =>
    answers.filter(({ retcode }) => codes.includes(retcode)).map(({ item }) => item);

  // When a request arrives twice, the second one no longer finds its items in the bin.
  const restored = [...withCode([0]), ...(await itemsIn(api, place, withCode([notInBinCode])))];
  const homeless = dirKey ? withCode(goneFolderCodes) : [];
  const failures = answers
    .filter(({ item }) => !restored.includes(item) && !homeless.includes(item))
    .map(({ retcode, retmsg }) => mapServerError(retcode, retmsg).message);
  if (!homeless.length) return { restored, inMainFolder: [], failures };

  const second = await restoreInto(api, homeless, undefined, mainDirKey).catch(error => ({
    restored: [],
    failures: homeless.map(() => failureText(error)),
  }));
  return {
    restored: [...restored, ...second.restored],
    inMainFolder: second.restored,
    failures: [...failures, ...second.failures],
  };
}

interface Answer {
  item: RecycleItem;
  retcode: number;
  retmsg?: string;
}

async function ask(
  api: Api,
  items: RecycleItem[],
  dirKey: string | undefined,
  place: string | undefined,
): Promise<Answer[]> {
  const all = (retcode: number) => items.map(item => ({ item, retcode }));
  try {
    const placed = items.map(item => ({ ...item, srcParentKey: dirKey }));
    const { dirResults, fileResults } = await api.restoreRecycle({ items: placed });
    const results = new Map([...dirResults, ...fileResults].map(result => [result.recycleKey, result]));
    return items.map(item => ({ item, retcode: 0, ...results.get(item.recycleKey || item.key) }));
  } catch (error) {
    if (error instanceof RequestProtocolError && goneFolderCodes.includes(error.ret)) return all(error.ret);
    // An answer that got lost says nothing about what was done.
    const isDone = error instanceof ApiError && (await itemsIn(api, place, items)).length === items.length;
    if (isDone) return all(0);
    throw error;
  }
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
