/*
 * Brings up a machine with its cloud and a signed-in client, and offers what a random run does to
 * them: selecting, reloading, quitting, killing, slowing. Scenes come from open alone, which fills
 * in the fields that the constructor leaves unset. The scene remembers the faults last set, so
 * that a restarted cloud gets them again. Whoever opens a scene must close it, which unmounts the
 * disks and stops the machine.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { CloudClient } from '../../cloud/client/CloudClient';
import type { Fault } from '../../cloud/control/Faults';
import { CloudFiles } from '../../e2e/CloudFiles';
import { type Client, openMainFolder, showFiles, until } from '../../e2e/client';
import { dist, Machine } from '../../e2e/machine';
import { hasSmallDisk, SmallDisk } from '../../e2e/SmallDisk';
import { transferPage } from '../../e2e/transferPage';
import { FilesPage } from '../drive/FilesPage';

/** So slow that most steps find something on its way. */
const pace: Fault[] = ['/upload/', '/download/'].map(path => ({
  match: { path },
  bytesPerSecond: 1_000_000,
}));

/** A client at work, the cloud that it talks to, and the disks that both write on. */
export class Scene {
  /**
   * Replaced at each start and sign-in of the client, so read it from the scene anew instead of
   * keeping it.
   */
  files!: FilesPage;
  readonly sources: string;
  readonly downloads: string;
  readonly cloud: CloudClient;
  drive!: CloudFiles;
  /** By what lies on them. Only root can make them. */
  readonly disks = new Map<string, SmallDisk>();
  private client!: Client;
  private faults: Fault[] = [];

  private constructor(readonly machine: Machine) {
    this.sources = path.join(machine.folder, 'sources');
    this.downloads = path.join(machine.env.HOME!, 'Downloads');
    mkdirSync(this.sources);
    this.cloud = machine.cloudClient();
  }

  static async open(): Promise<Scene> {
    const machine = await Machine.start();
    const scene = new Scene(machine);
    try {
      // Before the drive is cleared and the client starts, so that both work on the small disks
      // from the beginning.
      if (hasSmallDisk) await scene.mountDisks();
      scene.drive = await CloudFiles.of(machine.cloudClient());
      await scene.drive.clear();
      scene.client = await machine.startClient();
      scene.files = new FilesPage(await scene.client.signIn());
      return scene;
    } catch (error) {
      // The caller never gets this scene, so nobody else could unmount its disks or stop its
      // machine.
      await scene.close();
      throw error;
    }
  }

  get transfers() {
    return transferPage(this.files.frame);
  }

  async select(name: string): Promise<void> {
    await openMainFolder(this.files.frame);
    // A click on what is selected alone would let it go.
    const selected = this.files.frame.locator('[data-row-id][aria-selected=true]');
    if (!(await selected.filter({ has: this.files.row(name) }).count())) await this.files.select(name);
  }

  async reloadPage(): Promise<void> {
    const { frame } = this.files;
    // Each load of a page has its own time origin. A changed one proves that the new page is
    // there, which the call to reload alone doesn't.
    const loadedAt = () => frame.evaluate(() => performance.timeOrigin);
    const before = await loadedAt();
    await frame.evaluate(() => location.reload());
    await until(async () => (await loadedAt()) !== before);
  }

  async quitClient(): Promise<void> {
    // Yields the exit code or, after 30 seconds, the text. Neither a bad code nor the text equals
    // 0, so one check catches both and the message tells which it was.
    const code = await Promise.race([this.client.quit(), wait(30_000, 'after 30 s it still runs')]);
    if (code !== 0) throw new Error(`The client was asked to quit: ${code}`);
  }

  async signOutAndIn(): Promise<void> {
    const { frame } = this.files;
    for (const name of ['用户头像', '退出登录', '确定'])
      await frame.getByRole('button', { name, exact: true }).click();
    await this.client.page('login');
    this.files = new FilesPage(await this.client.signIn());
  }

  /**
   * Expects the main page at once, without a sign-in, so the account must still be signed in from
   * before.
   */
  async startClient(): Promise<void> {
    this.client = await this.machine.startClient();
    this.files = new FilesPage(await showFiles(await this.client.page('index')));
  }

  killCloud(): Promise<void> {
    return this.machine.cloud.kill();
  }

  async startCloud(): Promise<void> {
    // Put in place of the old process, so that the next kill and the final stop reach this one.
    this.machine.cloud = this.machine.run(process.execPath, [path.join(dist, 'cloud/index.js')]);
    await this.machine.cloud.prints(/cloud ready/);
    await this.setFaults(this.faults);
  }

  /** None of them: all goes as fast as it can. */
  async setFaults(faults: Fault[]): Promise<void> {
    // Remembered before the request: even if the cloud is down and the request fails, startCloud
    // sends them later.
    this.faults = faults;
    await this.cloud.control('PUT', 'faults', faults);
  }

  /** Of the question about names that are taken. */
  get merge() {
    // The button reads either "replace" or "merge"; the pattern takes the whole label, so no
    // longer one matches.
    return this.files.frame.getByRole('alertdialog').getByRole('button', { name: /^(替换|合并)$/ });
  }

  /**
   * Without arguments it sets the pace alone. At 1,000,000 bytes per second a file of 24 MiB takes
   * about 25 seconds, time enough for other steps to fall into its transfer.
   */
  slowWith = (...faults: Fault[]) => this.setFaults([...faults, ...pace]);

  makeRoom(): void {
    for (const disk of this.disks.values()) disk.makeRoom();
  }

  async close(): Promise<void> {
    for (const disk of this.disks.values()) disk.unmount();
    // Emptied, so that closing again unmounts nothing twice.
    this.disks.clear();
    await this.machine.stop();
  }

  /**
   * The cloud stops first, because a disk mounted over its data would hide the files that it has
   * open. Each disk is listed as soon as it is made, so close can unmount the earlier ones if a
   * later one fails.
   */
  private async mountDisks(): Promise<void> {
    await this.killCloud();
    this.disks.set('cloud', new SmallDisk(this.machine.env.VD_CLOUD_DATA!, '400m'));
    this.disks.set('downloads', new SmallDisk(this.downloads, '400m'));
    this.disks.set('client', new SmallDisk(this.machine.userData, '400m'));
    await this.startCloud();
  }
}
