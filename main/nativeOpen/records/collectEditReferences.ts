import {
  expectTransferList,
  expectTransferRecord,
  isTransferArchiveKey,
  transferArchiveKey,
  transferTasksKey,
} from '../../../common/storedTransfers';
import { accountFolderHash, addReferences, type EditReferences, newEditReferences } from './editReferences';

type Lists = ReturnType<typeof addReferences>;

/** What an account's stored lists need. Throws when they aren't complete: what is missing could need any copy. */
export function collectEditReferences(uid: string, family: ReadonlyMap<string, string>): EditReferences {
  const references = newEditReferences();
  const account = accountFolderHash(uid);
  const tasksKey = transferTasksKey(uid);
  const meta = readListRecord(family.get(tasksKey));
  const isLenient = meta.v !== 2;
  if (isLenient && !['uploads', 'downloads', 'offline'].some(name => name in meta))
    throw new Error('Missing v1 transfer lists');
  const inline = addReferences(references, account, meta, isLenient);

  const chunks = new Map<number, Lists>();
  for (const [key, text] of family) {
    if (!isTransferArchiveKey(tasksKey, key)) continue;
    const number = Number(key.slice(transferArchiveKey(tasksKey, 0).length - 1));
    if (!Number.isSafeInteger(number) || transferArchiveKey(tasksKey, number) !== key)
      throw new Error('Invalid archive key');
    chunks.set(number, addReferences(references, account, expectTransferRecord(JSON.parse(text)), false));
  }
  if (!isLenient) checkArchive(meta, inline, chunks);
  return references;
}

/** The main record of the lists, in a format that we know. */
export function readListRecord(text: string | undefined): Record<string, unknown> {
  const record = expectTransferRecord(JSON.parse(text ?? 'null'));
  if (![undefined, 1, 2].includes(record.v as number)) throw new Error('Unknown transfer format');
  return record;
}

/** Every task has its place in the order, and nothing else has. */
function checkArchive(meta: Record<string, unknown>, inline: Lists, stored: Map<number, Lists>): void {
  const listed = expectTransferList(meta.chunks);
  const chunks = new Map(
    listed.map(number => {
      const lists = stored.get(number as number);
      if (!lists) throw new Error('Missing transfer archive');
      return [number as number, lists];
    }),
  );
  if (chunks.size < listed.length) throw new Error('Duplicate transfer archive');
  const order = expectTransferRecord(meta.order);
  for (const name of ['uploads', 'downloads', 'offline'] as const) {
    const counts = new Map([...chunks].map(([number, lists]) => [number, lists[name].length]));
    checkOrder(expectTransferList(order[name]), inline[name], counts);
  }
}

function checkOrder(order: unknown[], tasks: unknown[], left: Map<number, number>): void {
  const ids = new Set(tasks.map(task => Object(task).id));
  if (ids.size < tasks.length || [...ids].some(id => typeof id !== 'string'))
    throw new Error('Invalid active transfer IDs');
  for (const entry of order) {
    if (typeof entry === 'string') {
      if (!ids.delete(entry)) throw new Error('Invalid active transfer order');
      continue;
    }
    const [number, count, ...more] = expectTransferList(entry) as number[];
    const rest = left.get(number!);
    if (rest === undefined || !Number.isSafeInteger(count) || count! < 1 || more.length)
      throw new Error('Invalid archive order');
    left.set(number!, rest - count!);
  }
  if (ids.size || [...left.values()].some(rest => rest !== 0)) throw new Error('Incomplete transfer archive');
}
