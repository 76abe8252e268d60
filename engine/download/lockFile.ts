import { createServer } from 'node:net';

/**
 * Keeps a file for this engine alone, until the answer is called or the process ends, however it ends: a name of a
 * socket that lies in no folder and dies with its owner.
 */
export async function lockFile({ dev, ino }: { dev: bigint; ino: bigint }): Promise<() => Promise<void>> {
  const server = createServer(socket => socket.destroy()).unref();
  await new Promise<void>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      reject(error.code === 'EADDRINUSE' ? busy() : error),
    );
    server.listen(`\0harbel-${dev}-${ino}`, resolve);
  });
  return () => new Promise(resolve => server.close(() => resolve()));
}

function busy(): Error {
  return Object.assign(new Error('EBUSY: resource busy or locked, open'), { code: 'EBUSY' });
}
