import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { NativeEditChange } from '../../common/nativeOpen';
import { HashThreads } from '../../engine';
import { EditStorage } from './EditStorage';
import { fileVersionOf } from './records/fileVersion';
import { recoverUnsentEdits } from './UnsentEdits';

const threads = new HashThreads();
afterAll(() => threads.end());

const report = { fileId: 'f1', fileName: '报告.txt', pdirKey: 'p', ppdirKey: 'pp' };
const contentOf = (file: string) => readFileSync(file, 'utf8');

/** Where the newest content can be had, and the cloud's is what the next open would bring otherwise. */
type Place = 'cloud' | 'upload' | 'kept copies' | 'work copy' | 'work copy, listed' | 'nowhere';

/** A document, its editor, the page that uploads, and a host that may die. */
class Desk {
  readonly userData = mkdtempSync(path.join(tmpdir(), 'edits-'));
  private cloud = 'first';
  private newest = this.cloud;
  private saves = 0;
  private edits = this.startHost();
  private work = this.open();
  /** What the page has been given and not done with, oldest first. */
  private uploads: NativeEditChange[] = [];

  readonly steps = {
    save: () => writeFileSync(this.work.file, (this.newest = `save ${++this.saves}`)),
    freeze: async () => {
      this.uploads.push((await this.edits.backups.freeze(this.work.uuid, report)).change);
    },
    saveWhileFreezing: async () => {
      // So that the clock of the file system tells both saves apart.
      await wait(20);
      let hasSaved = false;
      const { backups } = this.startHost(file => {
        if (!hasSaved) this.steps.save();
        hasSaved = true;
        return threads.hashFile(file);
      });
      this.uploads.push((await backups.freeze(this.work.uuid, report)).change);
    },
    sent: async () => {
      const { backupPath } = this.uploads.shift()!;
      this.cloud = contentOf(backupPath);
      await this.edits.backups.cleanup(backupPath);
    },
    cancel: async () => {
      for (const { backupPath } of this.uploads.splice(0)) await this.edits.backups.cleanup(backupPath, true);
    },
    retire: () => expect(this.edits.backups.retireTarget(report, this.work.uuid)).toBe(true),
    retireWhileFreezing: async () => {
      const freeze = this.steps.freeze();
      this.steps.retire();
      await freeze.catch(() => {});
    },
    /** The old copy may still be open in its editor: it gets the next save. */
    openNewer: () => this.edits.backups.retireOthers(report.fileId, this.open().uuid),
    /** The host dies with a snapshot that has no records yet. */
    dieFreezing: async () => {
      await new Promise<void>(resolve => {
        const dying = this.startHost(async () => {
          resolve();
          return new Promise(() => {});
        });
        void dying.backups.freeze(this.work.uuid, report);
      });
      await this.steps.restart();
    },
    restart: async () => {
      this.edits = this.startHost();
      await recoverUnsentEdits(this.edits, () => false);
      this.uploads = this.edits.backups.listPendingBackups();
    },
  };

  async newestIsIn(): Promise<Place> {
    const { sessions, backups, copies } = this.edits;
    const isNewest = (file: string | undefined) => file !== undefined && contentOf(file) === this.newest;
    if (this.cloud === this.newest) return 'cloud';
    if (backups.listPendingBackups().some(({ backupPath }) => isNewest(backupPath))) return 'upload';
    let isListed = false;
    for (const { id } of await copies.listRetainedCopies())
      isListed ||= isNewest(await copies.resolveRetainedCopy(id));
    for (const { uuid, localPath } of sessions.list()) {
      const isOpenedAgain =
        backups.hasReleasedEdit(uuid) || (await sessions.hasUnsentEdit(path.dirname(localPath), localPath));
      if (isOpenedAgain && isNewest(localPath)) return isListed ? 'work copy, listed' : 'work copy';
    }
    return isListed ? 'kept copies' : 'nowhere';
  }

  private startHost(hashFile: HashThreads['hashFile'] = file => threads.hashFile(file)) {
    return new EditStorage(this.userData, { hashFile }).of('user');
  }

  private open() {
    const uuid = randomUUID();
    const file = path.join(this.edits.sessions.rootDir, uuid, report.fileName);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, this.cloud);
    const copy = { ...report, localName: report.fileName, source: 'drive' as const };
    this.edits.sessions.save(uuid, copy, fileVersionOf(statSync(file)));
    return { uuid, file };
  }
}

test.for<{ order: string; end: Place }>([
  { order: 'save', end: 'work copy' },
  { order: 'save freeze', end: 'upload' },
  { order: 'save freeze sent', end: 'cloud' },
  { order: 'save freeze save', end: 'work copy' },
  { order: 'save freeze save freeze sent', end: 'upload' },
  { order: 'save freeze save freeze sent sent', end: 'cloud' },
  { order: 'save saveWhileFreezing', end: 'upload' },
  { order: 'save restart', end: 'upload' },
  { order: 'save restart sent', end: 'cloud' },
  { order: 'save freeze restart', end: 'upload' },
  { order: 'save freeze save restart sent', end: 'cloud' },
  { order: 'save dieFreezing sent', end: 'cloud' },
  { order: 'save freeze save dieFreezing sent', end: 'cloud' },
  { order: 'save freeze cancel', end: 'work copy, listed' },
  { order: 'save freeze cancel restart', end: 'work copy, listed' },
  { order: 'save freeze save freeze cancel restart', end: 'work copy, listed' },
  { order: 'save freeze cancel freeze sent', end: 'cloud' },
  { order: 'save freeze cancel openNewer', end: 'kept copies' },
  { order: 'save freeze retire restart', end: 'kept copies' },
  { order: 'save retire restart', end: 'kept copies' },
  { order: 'save freeze sent retire save restart', end: 'kept copies' },
  { order: 'save freeze retire save', end: 'kept copies' },
  { order: 'save freeze save retireWhileFreezing restart', end: 'kept copies' },
  { order: 'openNewer save restart', end: 'kept copies' },
  { order: 'save freeze openNewer', end: 'kept copies' },
])('after $order the newest content is in: $end', async ({ order, end }) => {
  const desk = new Desk();
  onTestFinished(() => rmSync(desk.userData, { recursive: true }));
  for (const step of order.split(' ')) {
    await desk.steps[step as keyof Desk['steps']]();
    expect(await desk.newestIsIn(), step).not.toBe('nowhere');
  }
  expect(await desk.newestIsIn()).toBe(end);
});
