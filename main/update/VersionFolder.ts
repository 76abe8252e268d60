import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { PolicyCacheRecord, UpdatePolicy } from '../../common/updatePolicy';
import { createMainLogger } from '../log/logger';
import { writeFileWhole } from '../storage/writeFileWhole';

const log = createMainLogger('versionPolicyStore');

export interface MandatoryUpdateRecord {
  /** Which version ran when the record was written. */
  sourceVersion: string;
  targetVersion: string;
}

/**
 * What the client remembers of updates: the last policy, and an update that it can't go on without. What finds no room
 * on the disk is remembered for this run.
 */
export class VersionFolder {
  /** By the names of the files. */
  private readonly written = new Map<string, string>();

  constructor(private readonly needs: { userData: string; version: string }) {}

  readPolicyCache(): PolicyCacheRecord | undefined {
    const text = this.read('policyCache.json');
    if (text === undefined) return undefined;
    try {
      const record = JSON.parse(text);
      if (Object(record).policy) return record;
    } catch {}
    log.warn('[versionPolicyStore] 缓存文件损坏，忽略');
    return undefined;
  }

  writePolicyCache(policy: UpdatePolicy): void {
    const record: PolicyCacheRecord = { policy, savedAt: Date.now() };
    if (this.write('policyCache.json', JSON.stringify(record)))
      log.info('[versionPolicyStore] 策略缓存已持久化');
  }

  readMandatoryRecord(): MandatoryUpdateRecord | null {
    try {
      const record = JSON.parse(this.read('mandatory.json') ?? 'null');
      return typeof Object(record).sourceVersion === 'string' ? record : null;
    } catch {
      return null;
    }
  }

  /** Without a target there is nothing to wait for any more. */
  writeMandatoryRecord(targetVersion?: string): void {
    const record = targetVersion === undefined ? null : { sourceVersion: this.needs.version, targetVersion };
    this.write('mandatory.json', JSON.stringify(record));
  }

  isMandatoryUpdatePending(): boolean {
    return this.readMandatoryRecord()?.sourceVersion === this.needs.version;
  }

  /** True once for each version that somebody else has to install. */
  takeAdministratorNotice(version: string): boolean {
    if (this.read('administratorNotice') === version) return false;
    this.write('administratorNotice', version);
    return true;
  }

  private read(name: string): string | undefined {
    const written = this.written.get(name);
    if (written !== undefined) return written;
    try {
      return readFileSync(this.file(name), 'utf8');
    } catch {
      return undefined;
    }
  }

  private write(name: string, text: string): boolean {
    this.written.set(name, text);
    try {
      writeFileWhole(this.file(name), text);
      return true;
    } catch (error) {
      log.warn(`[versionPolicyStore] ${name} 无法写入:`, error);
      return false;
    }
  }

  private file(name: string): string {
    return path.join(this.needs.userData, 'version', name);
  }
}
