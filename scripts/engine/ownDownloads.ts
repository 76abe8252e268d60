// The client's own ways to bring files to the disk, as a process of its own like the client's host. It does what its
// parent orders, and answers each order with what went wrong, or with nothing.
import { TestHost } from '../../engine/download/testHost';
import { Monitor } from '../../main/monitor/Monitor';
import { blockSize, TestClient } from '../../main/transfer/download/testDownloads';
import { ProxyClient } from '../../main/transfer/http/ProxyClient';
import { SessionBridge } from '../../main/transfer/http/SessionBridge';

export interface SourceFile {
  filename: string;
  downloadUrl: string;
  fileSize: number;
  fileSha1: string;
}

export interface OwnOrder {
  /** The engine alone, over the host's connections, or all that a page gets: checked byte for byte. */
  way: 'engine' | 'service';
  files: SourceFile[];
  target: string;
}

const host = new TestHost();
const hooks = new SessionBridge({
  engine: host.engine,
  proxyClient: new ProxyClient({ version: '1.0.0', systemProxy: async () => 'DIRECT' }),
  monitor: new Monitor(),
  downloadsAt: () => [],
  feedSpeed: () => {},
});
await host.init(10, hooks);

const client = new TestClient(process.argv[2]!);
// As many connections as the other tools have.
await client.service.setVipSpeedUp(true);
let started = 0;

const ways = {
  async engine({ filename: fileName, downloadUrl: url, fileSize }: SourceFile, filePath: string) {
    const { finish } = await host.start({ url, fileSize, fileName, filePath, blockSize });
    const { errCode, errMsg } = await finish;
    if (errCode) throw new Error(`${fileName}: ${errCode} ${errMsg}`);
  },
  async service(file: SourceFile, folder: string) {
    const event = await client.start(`${++started}`, folder, file).ended;
    if (event.type !== 'done') throw new Error(`${file.filename}: ${JSON.stringify(event)}`);
  },
};

process.on('message', ({ way, files, target }: OwnOrder) => {
  Promise.all(files.map(file => ways[way](file, target))).then(
    () => process.send!(''),
    error => process.send!(String(error)),
  );
});
process.on('disconnect', () => process.exit());
process.send!('');
