import { existsSync, readFileSync } from 'node:fs';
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

/** What the client remembers of updates: the last policy, and an update that it can't go on without. */
export class VersionFolder {
  // What was written counts also when it found no room on the disk.
  private heard?: PolicyCacheRecord;
  private mandatory?: MandatoryUpdateRecord | null;

  constructor(private readonly needs: { userData: string; version: string }) {}

  readPolicyCache(): PolicyCacheRecord | undefined {
    if (this.heard) return this.heard;
    const file = this.file('policyCache.json');
    if (!existsSync(file)) return undefined;
    try {
      const record = JSON.parse(readFileSync(file, 'utf8'));
      if (Object(record).policy) return record;
    } catch {}
    log.warn('[versionPolicyStore] 缓存文件损坏，忽略');
    return undefined;
  }

  writePolicyCache(policy: UpdatePolicy): void {
    this.heard = { policy, savedAt: Date.now() };
    try {
      writeFileWhole(this.file('policyCache.json'), JSON.stringify(this.heard));
      log.info('[versionPolicyStore] 策略缓存已持久化');
    } catch (error) {
      log.warn('[versionPolicyStore] 策略缓存无法写入:', error);
    }
  }

  readMandatoryRecord(): MandatoryUpdateRecord | null {
    if (this.mandatory !== undefined) return this.mandatory;
    try {
      const record = JSON.parse(readFileSync(this.file('mandatory.json'), 'utf8'));
      return typeof Object(record).sourceVersion === 'string' ? record : null;
    } catch {
      return null;
    }
  }

  /** Without a target there is nothing to wait for any more. */
  writeMandatoryRecord(targetVersion?: string): void {
    this.mandatory =
      targetVersion === undefined ? null : { sourceVersion: this.needs.version, targetVersion };
    try {
      writeFileWhole(this.file('mandatory.json'), JSON.stringify(this.mandatory));
    } catch (error) {
      log.warn('[versionPolicyStore] 强更记录无法写入:', error);
    }
  }

  isMandatoryUpdatePending(): boolean {
    return this.readMandatoryRecord()?.sourceVersion === this.needs.version;
  }

  /** True once for each version that somebody else has to install. */
  takeAdministratorNotice(version: string): boolean {
    const file = this.file('administratorNotice');
    if (existsSync(file) && readFileSync(file, 'utf8') === version) return false;
    writeFileWhole(file, version);
    return true;
  }

  private file(name: string): string {
    return path.join(this.needs.userData, 'version', name);
  }
}
