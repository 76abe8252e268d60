import type { Frame } from 'playwright-core';
import { expect } from 'vitest';
import type { FileEntry } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, rowOf, showFiles } from './client';
import { chooseEditors, Mousepad } from './editors';
import { Machine } from './machine';

/** Somebody who edits files of the drive in real windows, and the cloud that gets them back. */
export class EditingDesk {
  readonly mousepad: Mousepad;
  client!: Client;
  page!: Frame;

  private constructor(
    readonly machine: Machine,
    readonly files: CloudFiles,
  ) {
    chooseEditors(machine);
    this.mousepad = new Mousepad(machine);
  }

  /** `prepare` comes before the client. */
  static async start(prepare = (_machine: Machine) => {}): Promise<EditingDesk> {
    const machine = await Machine.start({ display: true, bus: true });
    const desk = new EditingDesk(machine, await CloudFiles.of(machine.cloudClient()));
    prepare(machine);
    desk.client = await machine.startClient();
    desk.page = await desk.client.signIn();
    return desk;
  }

  async startAgain(): Promise<void> {
    this.client = await this.machine.startClient();
    this.page = await showFiles(await this.client.page('index'));
  }

  async signOut(): Promise<void> {
    await this.page.getByRole('button', { name: '用户头像' }).click();
    await this.button('退出登录').click();
    await this.button('确定').click();
    await this.client.page('login');
  }

  async signIn(account?: 'new'): Promise<void> {
    this.page = await this.client.signIn(account);
  }

  button = (name: string) => this.page.getByRole('button', { name, exact: true });

  async open(name: string): Promise<void> {
    await rowOf(this.page, name).dblclick(besideName);
  }

  showFiles = () => this.page.locator('.side-entry', { hasText: '文件' }).click();

  async showUploads(): Promise<void> {
    await this.page.locator('.side-entry', { hasText: '传输' }).click();
    await this.page.getByRole('tab', { name: '上传' }).click();
  }

  faults = (...list: object[]) => this.files.cloud.control('PUT', 'faults', list);

  /** How many times the client has asked to upload a file. */
  async uploads(): Promise<number> {
    const calls = (await this.files.cloud.control('GET', 'calls')) as Record<string, number>;
    return calls['harbelOrdiskClient/DiskFileUpload'] ?? 0;
  }

  textOf = async (file: FileEntry) => String(await this.files.contentOf(file));

  arrives = (file: FileEntry, text: string) => expect.poll(() => this.textOf(file)).toBe(text);

  stop = () => this.machine.stop();
}
