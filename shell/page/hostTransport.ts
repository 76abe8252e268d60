import { type Connection, failed } from './connection';
import type { FilePaths } from './filePaths';
import type { PageTransport } from './transport';

/** The road to the host's handlers, for the application's own pages. */
export function makeTransport(connection: Connection, files: FilePaths): PageTransport {
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<{ call(...args: unknown[]): void }>>();
  let lastId = 0;

  connection.listen(message => {
    if (message.kind === 'answer') {
      const request = requests.get(message.id);
      requests.delete(message.id);
      if ('error' in message.answer) request?.reject(failed(message.answer.error));
      else request?.resolve(message.answer.value);
    } else if (message.kind === 'push') {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) listener.call(...message.args);
    }
  });

  return {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        requests.set(id, { resolve, reject });
        connection.tell({ kind: 'request', id, channel, args: given(args) });
      }),
    send: (channel, args) => connection.tell({ kind: 'send', channel, args: given(args) }),
    sync: (channel, args) => connection.ask({ kind: 'sync', channel, args: given(args) }),
    onPush: (channel, listener) => {
      const own = { call: listener };
      const ofChannel = listeners.get(channel) ?? new Set();
      listeners.set(channel, ofChannel.add(own));
      return () => ofChannel.delete(own);
    },
    pathForFile: file => files.pathOf(file),
  };
}

/** JSON would turn arguments that were left out into null. */
function given(args: unknown[]): unknown[] {
  return args.slice(0, args.findLastIndex(value => value !== undefined) + 1);
}
