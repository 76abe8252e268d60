import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { until } from '../../e2e/client';
import { Program } from '../../e2e/program';

const slowLine = fileURLToPath(new URL('./slowLine.ts', import.meta.url));

/** Serves a folder with nginx, near and over a slow line. */
export class FileSite {
  private constructor(
    private readonly nginx: Program,
    private readonly line: ChildProcess,
    readonly near: string,
    readonly far: string,
  ) {}

  static async start(folder: string): Promise<FileSite> {
    const port = await freePort();
    const near = `http://127.0.0.1:${port}`;
    const config = path.join(folder, 'nginx.conf');
    writeFileSync(
      config,
      `daemon off; pid ${folder}/nginx.pid; worker_processes 4; ${process.getuid?.() === 0 ? 'user root;' : ''}
      events {}
      http {
        access_log off; sendfile on; keepalive_requests 100000;
        server { listen 127.0.0.1:${port}; root ${folder}; autoindex on; }
      }`,
    );
    const nginx = new Program('nginx', ['-e', 'stderr', '-p', folder, '-c', config], process.env);
    await until(() => fetch(near));
    const line = fork(slowLine, [String(port)]);
    const [farPort] = await once(line, 'message');
    return new FileSite(nginx, line, near, `http://127.0.0.1:${farPort}`);
  }

  async stop(): Promise<void> {
    this.line.kill();
    await this.nginx.kill();
  }
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}
