import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudClient } from './client/CloudClient';
import { runCloud } from './runCloud';

/** The accounts of every new cloud. */
export const demo = 700001;
export const ordinary = 700002;

export interface TestCloud {
  folder: string;
  port: number;
  /** What the cloud told about its requests. */
  lines: string[];
  client(): CloudClient;
  /** Signed in, with its main folder's key. */
  user(account?: number | 'new'): Promise<CloudClient & { main: string }>;
  stop(): void;
}

export async function startTestCloud(): Promise<TestCloud> {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
  const lines: string[] = [];
  const { port, stop } = await runCloud({ folder, port: 0, log: line => lines.push(line) });
  const client = () => new CloudClient(port);
  return {
    folder,
    port,
    lines,
    client,
    async user(account = 'new') {
      const user = client();
      await user.signIn(account);
      const { main_dir_key } = await user.call(harbelOrdiskClient.DiskUserInfoGet, {});
      return Object.assign(user, { main: main_dir_key });
    },
    stop() {
      stop();
      rmSync(folder, { recursive: true });
    },
  };
}
