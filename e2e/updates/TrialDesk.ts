import type { KeyObject } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import type { CloudClient } from '../../cloud/client/CloudClient';
import type { LoggedRequest } from '../../cloud/control/RequestLog';
import { startTestCloud, type TestCloud } from '../../cloud/testCloud';
import { launcherFile } from '../../main/update/updater/Installation';
import { manifestName, type Release } from '../../main/update/updater/releaseManifest';
import { installRelease } from '../../packaging/installRelease';
import { type PackedFile, releaseKey, writeManifest, writeRelease } from '../../packaging/writeRelease';
import { Program } from '../program';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** An installation of small clients, and a cloud that offers them updates. */
export class TrialDesk {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'harbel-trial-'));
  readonly home = path.join(this.folder, 'installed');
  readonly userData = path.join(this.folder, 'data');
  private readonly key = releaseKey(path.join(this.folder, 'key.pem'));
  private readonly programs: Program[] = [];
  private files: PackedFile[] = [];
  cloud!: TestCloud;
  client!: CloudClient;

  static async open(): Promise<TrialDesk> {
    const desk = new TrialDesk();
    const built = path.join(desk.folder, 'built');
    await build({
      configFile: false,
      root,
      logLevel: 'warn',
      ssr: { noExternal: true },
      build: {
        ssr: true,
        outDir: built,
        target: 'node20',
        rolldownOptions: {
          input: {
            index: path.join(root, 'e2e/updates/trialClient.ts'),
            unpackWorker: path.join(root, 'main/update/updater/unpackWorker.ts'),
          },
          output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
        },
      },
    });
    const node = path.join(desk.folder, 'node');
    writeFileSync(node, `#!/bin/sh\nexec '${process.execPath}' "$@"\n`, { mode: 0o755 });
    desk.files = [
      { name: 'bin/node', from: node },
      { name: launcherFile, from: path.join(root, 'packaging/harbel.sh') },
      { name: 'package.json', content: '{"type": "module"}' },
      ...readdirSync(built).map(name => ({ name: `main/${name}`, from: path.join(built, name) })),
      ...['tokens.css', 'base.css', 'logo.svg'].map(name => ({
        name: `look/${name}`,
        from: path.join(root, 'resources/look', name),
      })),
    ];
    desk.cloud = await startTestCloud();
    desk.client = desk.cloud.client();
    return desk;
  }

  /** Version 96 alone, and nothing on offer. */
  async reset(): Promise<void> {
    await Promise.all(this.programs.splice(0).map(program => program.kill()));
    for (const folder of [this.home, this.userData]) rmSync(folder, { recursive: true, force: true });
    await this.client.control('POST', 'reset');
    await this.client.control('PUT', 'update-offer', {});
    await installRelease(await this.pack(96), this.releaseFolder(96), this.home);
  }

  pack(build: number, { behaviour, key = this.key }: { behaviour?: string; key?: KeyObject } = {}) {
    const more = behaviour ? [{ name: 'behaviour', content: behaviour }] : [];
    return writeRelease({
      version: `1.0.0.${build}`,
      commit: '',
      notes: `What ${build} brings`,
      files: [...this.files, ...more],
      key,
      into: this.releaseFolder(build),
    });
  }

  async offer(build: number, more: { behaviour?: string; mandatory?: boolean } = {}): Promise<Release> {
    const release = await this.pack(build, more);
    const { mandatory } = more;
    await this.client.control('PUT', 'update-offer', { folder: this.releaseFolder(build), mandatory });
    return release;
  }

  /** Where the cloud serves a release from. */
  served(build: number): string {
    return path.join(this.cloud.folder, 'updates', `1.0.0.${build}`);
  }

  /** Serves another manifest, which the release key has signed. */
  resign(build: number, changes: Partial<Release>): void {
    const manifest = readFileSync(path.join(this.served(build), manifestName), 'utf8');
    writeManifest({ ...JSON.parse(JSON.parse(manifest).release), ...changes }, this.key, this.served(build));
  }

  replaceServed(build: number, by: number): void {
    cpSync(this.releaseFolder(by), this.served(build), { recursive: true });
  }

  /** Without its launcher a client can't be updated, as one that lies where its user may not write. */
  start(steps = '', env: NodeJS.ProcessEnv = {}, { hasLauncher = true } = {}): Program {
    mkdirSync(this.userData, { recursive: true });
    const [command, ...args] = hasLauncher ? ['harbel'] : ['current/bin/node', 'current/main/index.js'];
    const inHome = (name: string) => path.join(this.home, name);
    const program = new Program(inHome(command!), args.map(inHome), {
      ...process.env,
      VD_CLOUD_PORT: String(this.cloud.port),
      TRIAL_DATA: this.userData,
      TRIAL_STEPS: steps,
      ...env,
    });
    this.programs.push(program);
    return program;
  }

  /** The parts of packages that clients have asked for. */
  async parts(): Promise<LoggedRequest[]> {
    const log = (await this.client.control('GET', 'log')) as LoggedRequest[];
    return log.filter(({ path: asked }) => asked.endsWith('.zip'));
  }

  /** As somebody leaves it who is killed while he unpacks. */
  leaveDraft(): void {
    const noProcess = 2 ** 22;
    mkdirSync(path.join(this.home, 'versions', `.new-${noProcess}`, 'main'), { recursive: true });
  }

  exists(...names: string[]): boolean {
    return existsSync(path.join(...names));
  }

  async close(): Promise<void> {
    await Promise.all(this.programs.map(program => program.kill()));
    this.cloud.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private releaseFolder(build: number): string {
    return path.join(this.folder, 'releases', String(build));
  }
}
