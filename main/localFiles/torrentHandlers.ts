import { readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { channels } from '../../bridge/channels';
import { HostFailure } from '../../common/hostFailure';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('torrent-handler');
const largestTorrent = 10 * 1024 * 1024;

export function registerTorrentHandlers({ registry }: { registry: BridgeRegistry }): void {
  registry.handle(channels.offline.readTorrentHex, (_page, file) => readTorrentHex(text(file)));
}

/** The only way for a page to read a local file, and so for torrents alone. */
async function readTorrentHex(given: string): Promise<string> {
  log.info('[readTorrentHex] reading:', given);
  const file = path.resolve(given);
  if (!file.toLowerCase().endsWith('.torrent')) {
    log.warn('[readTorrentHex] invalid file extension:', file);
    throw new HostFailure('torrent/wrong-type');
  }
  try {
    const status = await stat(file);
    if (!status.isFile()) throw new HostFailure('torrent/no-file');
    if (status.size > largestTorrent) {
      throw new HostFailure('torrent/too-large', { size: status.size, limit: largestTorrent });
    }
    const hex = await readFile(file, 'hex');
    log.info(`[readTorrentHex] done: ${file}, ${status.size} bytes → ${hex.length} hex chars`);
    return hex;
  } catch (error) {
    log.error('[readTorrentHex] failed:', error);
    throw error;
  }
}
