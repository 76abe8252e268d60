import { existsSync, readFileSync, rmSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import type { CredentialRecord } from '../../common/credential';
import { createMainLogger } from '../log/logger';
import { writeFileWhole } from '../storage/writeFileWhole';
import type { MachineSeal } from './MachineSeal';

const log = createMainLogger('credentialStore');

const fields = [
  'uid',
  'uidKey',
  'uin',
  'harbelYelkAccessToken',
  'harbelYelkRefreshToken',
  'harbelYelkOpenid',
  'harbelZtAccessToken',
  'harbelZtRefreshToken',
  'harbelZtOpenid',
  'hbUf',
] as const;

/** The signed-in account, in one sealed file. */
export class CredentialStore {
  private cache?: { record: CredentialRecord; modified: number };
  private readonly file: string;

  constructor(
    private readonly seal: MachineSeal,
    userData: string,
  ) {
    this.file = path.join(userData, 'auth/credential.enc');
  }

  hasCredential(): boolean {
    return existsSync(this.file);
  }

  saveCredential(record: Omit<CredentialRecord, 'savedAt'>): void {
    const kept = Object.fromEntries(fields.map(field => [field, record[field]]));
    writeFileWhole(this.file, this.seal.box().encrypt({ ...kept, savedAt: Date.now() }));
    log.info('credential saved (AES-256-GCM)');
    this.cache = undefined;
  }

  loadCredential(): CredentialRecord | null {
    const modified = this.modified();
    // Each request of a page comes here.
    if (modified && this.cache?.modified === modified) return this.cache.record;
    if (!this.hasCredential()) {
      log.info('loadCredential: file not found (首次无凭证), returning null');
      this.cache = undefined;
      return null;
    }
    let bytes: Buffer;
    try {
      bytes = readFileSync(this.file);
    } catch (error) {
      // Perhaps it can be read the next time: a person would have to sign in again for nothing.
      log.error('loadCredential: file cannot be read now:', error);
      return null;
    }
    log.info(`loadCredential: file read, size=${bytes.length} bytes`);
    const record = this.open(bytes);
    if (record) this.cache = { record, modified };
    return record;
  }

  private open(bytes: Buffer): CredentialRecord | null {
    let box: ReturnType<MachineSeal['box']>;
    try {
      box = this.seal.box();
    } catch (error) {
      log.error('loadCredential: no key on this machine now:', error);
      return null;
    }
    try {
      const record = box.decrypt(bytes) as Partial<CredentialRecord> | undefined;
      if (record === undefined) {
        log.warn('loadCredential: magic mismatch or file too short, clearing the file');
      } else if (isValid(record)) {
        log.info(
          `loadCredential: success, uid=${record.uid}, savedAt=${new Date(record.savedAt).toISOString()}`,
        );
        return record;
      } else {
        const has = (field: keyof CredentialRecord) => `${field}=${Boolean(record?.[field])}`;
        log.warn(
          `loadCredential: invalid data (${has('uid')}, ${has('uidKey')}, ${has('savedAt')}), clearing`,
        );
      }
    } catch (error) {
      if (this.seal.isUncertain) {
        log.error('loadCredential: the machine did not tell its identity, keeping the file:', error);
        return null;
      }
      log.error('loadCredential: 旧凭证解密失败已清除 (D30 迁移):', error);
    }
    this.clearCredential();
    return null;
  }

  /** Opens the file early in the background, so that the first load finds it open. Never fails. */
  async preloadCredential(): Promise<void> {
    try {
      const box = this.seal.boxAsync();
      // Looked up at once, and perhaps for nothing: then nobody waits for its failure.
      box.catch(() => {});
      if (!this.hasCredential()) return;
      const modified = this.modified();
      const bytes = await readFile(this.file);
      const record = await (await box).decryptAsync(bytes);
      if (!isValid(record) || this.cache || !this.hasCredential() || this.modified() !== modified) return;
      this.cache = { record, modified };
      log.info('preloadCredential: ready');
    } catch {
      // The first load looks at the file again and says what is wrong.
    }
  }

  clearCredential(): void {
    rmSync(this.file, { force: true });
    this.cache = undefined;
    log.info('credential cleared');
  }

  /** 0 for a file that isn't there, or that nobody may look at. */
  private modified(): number {
    try {
      return statSync(this.file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    } catch {
      return 0;
    }
  }
}

function isValid(record: unknown): record is CredentialRecord {
  const { uid, uidKey, savedAt } = (record ?? {}) as Partial<CredentialRecord>;
  return Boolean(uid && uidKey && savedAt);
}
