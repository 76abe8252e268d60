import { setTimeout as wait } from 'node:timers/promises';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { text } from '../fields';
import { MissingProgramError } from '../media/MissingProgramError';
import { Refusal } from '../refusal';
import { type Answer, json, type Route } from '../route';
import { signedIn } from '../signedIn';
import { contentAt } from './downloads';

interface Fields {
  /** The archive's download address, and the value of the cookie that belongs to it. */
  url?: string;
  cookie_value?: string;
  /** The folder that it is unpacked into. */
  parent_key?: string;
  upload_all?: boolean;
  /** Paths in the archive. */
  list?: string[];
  password?: string;
  task_id?: string;
}

type Operation = (fields: Fields, uid: number, cloud: Cloud) => Promise<object | undefined>;

/** In milliseconds. After that the client asks again, and finds the list ready. */
const longestWait = 10_000;

const states = { running: 1, done: 2, failed: 3 };

/** Looking into archives of the drive, and unpacking them there. */
export const decompressRoutes = (cloud: Cloud, host: string): Route[] =>
  Object.entries(operations).map(([name, run]) => ({
    host,
    method: 'POST',
    path: `/api/v3/decompress${name}`,
    run: request => answer(request, run, cloud),
  }));

const operations: Record<string, Operation> = {
  async '/list'(fields, _, cloud) {
    const opening = cloud.archives.open(contentOf(fields, cloud).sha);
    const archive = await Promise.race([opening, wait(longestWait, undefined, { ref: false })]);
    if (!archive) throw new Refusal(50000);
    const files = archive.listed.map(({ path, isDir, size }) => ({
      name: path,
      is_dir: isDir,
      length: size,
    }));
    return { files };
  },
  async ''(fields, uid, cloud) {
    const source = contentOf(fields, cloud);
    const archive = await cloud.archives.open(source.sha);
    const { upload_all, list, parent_key, password } = fields;
    const paths = upload_all ? undefined : Array.isArray(list) ? list : [];
    const target = text(parent_key);
    // Who has the address of an archive in the safe box has opened the box.
    const isInside = source.unlock && source.uid === uid && cloud.store.nodes.get(target)?.in_safe_box;
    const right = isInside ? 'safe' : 'add';
    const order = { uid, archive, paths, target, right, password: password && text(password) } as const;
    return { task: { decompress_task_id: await cloud.unpackings.add(order) } };
  },
  async '/progress'({ task_id }, uid, { unpackings }) {
    const { state, percent, total, done } = await unpackings.progress(uid, text(task_id));
    return { status: states[state], progress: percent, total_file_num: total, succ_file_num: done };
  },
  async '/cancel'({ task_id }, uid, { unpackings }) {
    await unpackings.cancel(uid, text(task_id));
    return undefined;
  },
};

async function answer(request: CloudRequest, run: Operation, cloud: Cloud): Promise<Answer> {
  try {
    const account = signedIn(request, cloud);
    if (!account) throw new Refusal(190011);
    const fields = ((await request.json()) ?? {}) as Fields;
    return json({ retcode: 0, msg: '', result: await run(fields, account.uid, cloud) });
  } catch (error) {
    if (error instanceof Refusal) return json({ retcode: error.code, msg: error.message });
    console.error('An archive could not be read:', error);
    // For the one code clients have a text of their own.
    if (error instanceof MissingProgramError) return json({ retcode: 500, msg: error.message });
    return json({ retcode: 22071, msg: '' });
  }
}

const contentOf = ({ url, cookie_value }: Fields, cloud: Cloud) =>
  contentAt(text(url), text(cookie_value), cloud);
