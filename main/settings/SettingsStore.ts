import { existsSync, readFileSync, renameSync } from 'node:fs';
import path from 'node:path';
import {
  defaultNotification,
  defaultTransfer,
  type Language,
  type NotificationSettings,
  noProxy,
  type ProxySettings,
  type Theme,
  type TransferSettings,
} from '../../common/settings';
import type { MachineSeal } from '../account/MachineSeal';
import { textOrNothing } from '../bridge/checked';
import { createMainLogger } from '../log/logger';
import { writeFileWhole } from '../storage/writeFileWhole';
import { toProxy } from './toProxy';

const log = createMainLogger('settingsStore');

interface SettingsRecord {
  downloadPath?: string;
  skipDownloadSelection?: boolean;
  theme?: Theme;
  language?: Language;
  notification?: NotificationSettings;
  proxy?: ProxySettings;
  transfer?: Partial<TransferSettings>;
  diskSortField?: number;
  bigSurRelaunchOptions?: string;
  autoUpdate?: boolean;
  zoom?: number;
}

const smallestZoom = 0.5;

/** The proxy as it stands in the file: the password is sealed. */
type StoredProxy = Omit<ProxySettings, 'password'> & { password?: string; passwordSealed?: string };

const toTheme = (value: unknown): Theme => (value === 'dark' ? 'dark' : 'light');
const toLanguage = (value: unknown): Language => (value === 'en-US' ? 'en-US' : 'zh-CN');

/**
 * The user's settings: one file, read once and written whole on every change. Keys that this version doesn't know
 * survive. A damaged file reads as empty, and is set aside when the first change takes its place. A change that can't be
 * written fails, and the value before stays.
 */
export class SettingsStore {
  private record?: SettingsRecord;
  private isDamaged = false;
  private sealedPassword: { password: string; sealed: string } = { password: '', sealed: '' };
  private readonly file: string;

  constructor(
    private readonly needs: {
      userData: string;
      downloadsFolder: string;
      seal: MachineSeal;
    },
  ) {
    this.file = path.join(needs.userData, 'settings/settings.json');
  }

  getDownloadPath(): string {
    return this.get('downloadPath') ?? this.needs.downloadsFolder;
  }

  setDownloadPath(folder: string): void {
    this.set('downloadPath', folder);
    log.info(`downloadPath set to: ${folder}`);
  }

  getSkipDownloadSelection(): boolean {
    return this.get('skipDownloadSelection') ?? false;
  }

  setSkipDownloadSelection(skip: boolean): void {
    this.set('skipDownloadSelection', skip);
    log.info(`skipDownloadSelection set to: ${skip}`);
  }

  getTheme(): Theme {
    return toTheme(this.get('theme'));
  }

  setTheme(value: unknown): void {
    const theme = toTheme(value);
    this.set('theme', theme);
    log.info(`theme set to: ${theme}`);
  }

  getLanguage(): Language {
    return toLanguage(this.get('language'));
  }

  setLanguage(value: unknown): void {
    const language = toLanguage(value);
    this.set('language', language);
    log.info(`language set to: ${language}`);
  }

  getNotification(): NotificationSettings {
    return this.get('notification') ?? defaultNotification;
  }

  setNotification(notification: NotificationSettings): void {
    this.set('notification', notification);
    log.info(`notification set: enabled=${notification?.enabled}`);
  }

  getProxy(): ProxySettings {
    return this.get('proxy') ?? noProxy;
  }

  setProxy(proxy: ProxySettings): void {
    this.set('proxy', proxy);
    log.info(`proxy set to type: ${proxy?.type}`);
  }

  getTransfer(): TransferSettings {
    return { ...defaultTransfer, ...this.get('transfer') };
  }

  setTransfer(transfer: TransferSettings): void {
    this.set('transfer', transfer);
    log.info('transfer settings saved');
  }

  getDiskSortField(): number {
    return this.get('diskSortField') ?? 2;
  }

  setDiskSortField(field: number): void {
    this.set('diskSortField', field);
    log.info(`diskSortField set to: ${field}`);
  }

  getBigSurRelaunchOptions(): string {
    return this.get('bigSurRelaunchOptions') ?? '';
  }

  setBigSurRelaunchOptions(options: string): void {
    this.set('bigSurRelaunchOptions', options);
  }

  deleteBigSurRelaunchOptions(): void {
    this.set('bigSurRelaunchOptions', undefined);
  }

  getAutoUpdate(): boolean {
    return this.get('autoUpdate') ?? true;
  }

  setAutoUpdate(updates: boolean): void {
    this.set('autoUpdate', updates);
    log.info(`autoUpdate set to: ${updates}`);
  }

  getZoom(): number {
    const zoom = Number(this.get('zoom'));
    return zoom >= smallestZoom && zoom <= 5 ? zoom : 1;
  }

  /** One in which nobody finds the way back isn't kept. Nor does anybody wait for it to be written. */
  setZoom(zoom: number): void {
    if (zoom < smallestZoom) return;
    try {
      this.set('zoom', zoom);
    } catch {}
  }

  private get<Key extends keyof SettingsRecord>(key: Key): SettingsRecord[Key] {
    return (this.record ??= this.read())[key] ?? undefined;
  }

  private set<Key extends keyof SettingsRecord>(key: Key, value: SettingsRecord[Key]): void {
    const record = { ...(this.record ?? this.read()), [key]: value };
    try {
      if (this.isDamaged) renameSync(this.file, `${this.file}.corrupt-${Date.now()}`);
      this.isDamaged = false;
      writeFileWhole(
        this.file,
        JSON.stringify({ ...record, proxy: this.storedProxy(record.proxy) }, null, 2),
      );
    } catch (error) {
      log.error('failed to write settings:', error);
      throw error;
    }
    this.record = record;
  }

  private read(): SettingsRecord {
    if (!existsSync(this.file)) return {};
    try {
      const record: unknown = JSON.parse(readFileSync(this.file, 'utf8'));
      if (record === null || typeof record !== 'object' || Array.isArray(record)) {
        throw new Error('the file holds no record');
      }
      const { proxy, ...settings } = record as SettingsRecord;
      return proxy ? { ...settings, proxy: this.readProxy(proxy) } : settings;
    } catch (error) {
      log.error('failed to read settings:', error);
      this.isDamaged = true;
      return {};
    }
  }

  private readProxy(stored: unknown): ProxySettings | undefined {
    try {
      return this.clearProxy(toProxy(stored), textOrNothing(Object(stored).passwordSealed));
    } catch (error) {
      log.error('the proxy in the settings file is none:', error);
      return undefined;
    }
  }

  private clearProxy(proxy: ProxySettings, passwordSealed: string | undefined): ProxySettings {
    if (!passwordSealed) return proxy;
    let password = '';
    try {
      const opened = this.needs.seal.box().decrypt(Buffer.from(passwordSealed, 'base64'));
      if (typeof opened !== 'string') throw new Error('no sealed text');
      password = opened;
    } catch (error) {
      log.warn('the proxy password cannot be opened on this machine, enter it again:', error);
    }
    // A sealed password that couldn't be opened is kept, too: the file has it until the person enters another one.
    this.sealedPassword = { password, sealed: passwordSealed };
    return { ...proxy, password };
  }

  private storedProxy(proxy: ProxySettings | undefined): StoredProxy | undefined {
    if (!proxy) return proxy;
    const { password, ...stored } = proxy;
    if (password !== this.sealedPassword.password) {
      const sealed = password ? this.needs.seal.box().encrypt(password).toString('base64') : '';
      this.sealedPassword = { password, sealed };
    }
    return this.sealedPassword.sealed ? { ...stored, passwordSealed: this.sealedPassword.sealed } : stored;
  }
}
