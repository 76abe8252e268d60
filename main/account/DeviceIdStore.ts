import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { createMainLogger } from '../log/logger';
import { writeFileWhole } from '../storage/writeFileWhole';

const log = createMainLogger('deviceIdStore');

/** A random id of this installation, made once and kept in the user-data folder. */
export class DeviceIdStore {
  private readonly file: string;

  constructor(userData: string) {
    this.file = path.join(userData, 'version/deviceId.json');
  }

  loadOrCreateDeviceId(): string {
    const known = this.read();
    if (known) return known;
    const deviceId = randomUUID();
    writeFileWhole(this.file, JSON.stringify({ deviceId, createdAt: Date.now() }));
    log.info('[deviceIdStore] 首次生成 deviceId');
    return deviceId;
  }

  private read(): string | undefined {
    if (!existsSync(this.file)) return undefined;
    try {
      const { deviceId } = JSON.parse(readFileSync(this.file, 'utf8')) as { deviceId?: unknown };
      return typeof deviceId === 'string' ? deviceId : undefined;
    } catch {
      log.warn('[deviceIdStore] 缓存文件损坏，重新生成');
      return undefined;
    }
  }
}
