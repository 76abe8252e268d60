// Moves files through a client that runs with --remote-debugging-port=N and has signed in:
//   npm run transfer -- get /path FOLDER --port=N     a file of the drive, or all files of a folder
//   npm run transfer -- zip /folder FOLDER            a folder of the drive as one file
//   npm run transfer -- put FILE… /folder
//   npm run transfer -- pause ID…, cancel ID…, again ID…
// Without an ID it is all that have not come to their end. "again" also goes on after a restart of the client.

import path from 'node:path';
import { parseArgs } from 'node:util';
import { channels } from '../bridge/channels';
import { textOfError } from '../common/textOfError';
import { CloudFolders } from './transfer/CloudFolders';
import { type KeptTask, keptTasks } from './transfer/KeptTasks';
import { RunningClient } from './transfer/RunningClient';
import { newTaskId, Transfers } from './transfer/Transfers';

const { values, positionals } = parseArgs({
  options: {
    port: { type: 'string', default: '9222' },
    /** How many at once. */
    limit: { type: 'string', default: '5' },
    /** A download may only go on from what is there. */
    'keep-checkpoint': { type: 'boolean', default: false },
    /** An upload takes the place of another file of its name. */
    replace: { type: 'boolean', default: false },
  },
  allowPositionals: true,
});
const [command, ...names] = positionals;

async function run(): Promise<boolean> {
  const client = await RunningClient.connect(values.port);
  const folders = new CloudFolders(client.service);
  const begin = async (tasks: Map<string, KeptTask>) => {
    const options = {
      limit: Number(values.limit),
      requireExistingCheckpoint: values['keep-checkpoint'],
      replace: values.replace,
    };
    return (await Transfers.over(client, options)).run(tasks);
  };
  switch (command) {
    case 'get': {
      const folder = path.resolve(names[1] ?? '.');
      const files = await folders.files(names[0]!);
      const orders = files.map(({ file_id, pdir_key, filename }) => ({
        direction: 'download' as const,
        fileId: file_id,
        parentKey: pdir_key,
        name: filename,
        isDir: false,
        folder,
      }));
      return begin(new Map(orders.map(order => [newTaskId(), { order }])));
    }
    case 'zip': {
      const { dir_key: fileId, pdir_key: parentKey, dir_name: name } = await folders.folder(names[0]!);
      const folder = path.resolve(names[1] ?? '.');
      const order = { direction: 'download' as const, fileId, parentKey, name, isDir: true, folder };
      return begin(new Map([[newTaskId(), { order }]]));
    }
    case 'put': {
      const { dir_key: dirKey } = await folders.folder(names.pop()!);
      const orders = names.map(file => ({ direction: 'upload' as const, file: path.resolve(file), dirKey }));
      return begin(new Map(orders.map(order => [newTaskId(), { order }])));
    }
    case 'again':
      return begin(new Map(chosen().map(id => [id, keptTasks.read(id)])));
    case 'pause':
    case 'cancel':
      for (const id of chosen()) {
        const task = keptTasks.read(id);
        await client.ask(channels[task.order.direction][command], id);
        // The host tells nobody of a pause: whoever asks for one knows.
        if (task.snapshot && command === 'pause') {
          keptTasks.write(id, { ...task, snapshot: { ...task.snapshot, status: 'paused' } });
        }
      }
      return true;
    default:
      throw new Error(
        'Say get, zip, put, pause, cancel or again. The first lines of scripts/transfer.ts tell more.',
      );
  }
}

const chosen = () =>
  names.length
    ? names
    : keptTasks.ids().filter(id => {
        const status = keptTasks.read(id).snapshot?.status;
        return status !== 'completed' && status !== 'canceled';
      });

try {
  process.exit((await run()) ? 0 : 1);
} catch (error) {
  console.error(textOfError(error));
  process.exit(1);
}
