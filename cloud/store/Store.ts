import { randomBytes } from 'node:crypto';
import path from 'node:path';
import type { Database } from 'better-sqlite3';
import { Clock } from '../Clock';
import type { PictureSize } from '../media/scalePicture';
import { type Account, type AccountInfo, AccountTable, type Provider } from './AccountTable';
import { ActivityTable } from './ActivityTable';
import { AlbumTable } from './AlbumTable';
import { BinTable } from './BinTable';
import { BlobFolder } from './BlobFolder';
import { BlockFolder } from './BlockFolder';
import { ConfigTable } from './ConfigTable';
import { Drive } from './Drive';
import { openDatabase } from './database';
import { GrantTable } from './GrantTable';
import { GroupTable } from './GroupTable';
import { InboxTable } from './InboxTable';
import { LeftContents } from './LeftContents';
import { LibraryTable } from './LibraryTable';
import { LinkTable } from './LinkTable';
import { NodeHistory } from './NodeHistory';
import { NodeTable } from './NodeTable';
import { NoteGroupTable } from './NoteGroupTable';
import { NoteTable } from './NoteTable';
import { OfflineTable } from './OfflineTable';
import { PictureTable } from './PictureTable';
import { Rights } from './Rights';
import { SafeBox } from './SafeBox';
import { SafeBoxTable } from './SafeBoxTable';
import { SessionTable } from './SessionTable';
import { SharedCommits } from './SharedCommits';
import { ShareGroups } from './ShareGroups';
import { ShareTable } from './ShareTable';
import { newKey } from './secrets';
import { TryTable } from './TryTable';
import { TurnTable } from './TurnTable';
import { UnlockTable } from './UnlockTable';
import { Uploads } from './Uploads';

/** Everything that the cloud keeps, in one folder. */
export class Store {
  readonly clock = new Clock();
  readonly accounts: AccountTable;
  readonly sessions: SessionTable;
  readonly config: ConfigTable;
  readonly links: LinkTable;
  readonly nodes: NodeTable;
  readonly history: NodeHistory;
  readonly library: LibraryTable;
  readonly albums: AlbumTable;
  readonly pictures: PictureTable;
  readonly activity: ActivityTable;
  readonly shares: ShareTable;
  readonly groups: GroupTable;
  readonly shareGroups: ShareGroups;
  readonly safeBoxes: SafeBoxTable;
  readonly safeBox: SafeBox;
  readonly unlocks: UnlockTable;
  readonly tries: TryTable;
  readonly rights: Rights;
  readonly inboxes: InboxTable;
  readonly bin: BinTable;
  readonly drive: Drive;
  readonly blobs: BlobFolder;
  /** Office files as PDF, each under the SHA-1 of what it was made of. */
  readonly pdfs: BlobFolder;
  /** Pictures as they are shown, by their longer side; likewise. */
  readonly scaled: Record<PictureSize, BlobFolder>;
  readonly grants: GrantTable;
  private readonly turns: TurnTable;
  readonly uploads: Uploads;
  readonly offline: OfflineTable;
  readonly noteGroups: NoteGroupTable;
  readonly notes: NoteTable;
  private readonly blocks: BlockFolder;
  private readonly leftContents: LeftContents;
  /** Works that are {@link keepingContents}. */
  private keeping = 0;
  private readonly db: Database;

  constructor(folder: string) {
    this.db = openDatabase(folder);
    this.accounts = new AccountTable(this.db);
    this.sessions = new SessionTable(this.db, this.clock);
    this.config = new ConfigTable(this.db);
    this.links = new LinkTable(this.db, this.clock);
    this.nodes = new NodeTable(this.db, this.clock);
    this.history = new NodeHistory(this.db);
    this.library = new LibraryTable(this.db, this.clock);
    this.albums = new AlbumTable(this.db);
    this.pictures = new PictureTable(this.db);
    this.activity = new ActivityTable(this.db, this.clock);
    this.shares = new ShareTable(this.db, this.clock);
    this.groups = new GroupTable(this.db);
    this.safeBoxes = new SafeBoxTable(this.db);
    this.unlocks = new UnlockTable(this.db, this.clock);
    this.tries = new TryTable(this.db, this.clock);
    this.rights = new Rights(this.nodes, this.groups, this.shares);
    this.bin = new BinTable(this.db);
    const { db, clock, accounts, nodes, bin, groups, safeBoxes, rights } = this;
    this.drive = new Drive({ db, accounts, nodes, bin, groups, safeBoxes, rights, clock });
    this.inboxes = new InboxTable(this.db, this.drive, this.rights, this.clock);
    this.blobs = new BlobFolder(path.join(folder, 'blobs'));
    this.pdfs = new BlobFolder(path.join(folder, 'pdfs'));
    const scaledTo = (size: string) => new BlobFolder(path.join(folder, 'scaled', size));
    this.scaled = { 256: scaledTo('256'), 1600: scaledTo('1600') };
    this.leftContents = new LeftContents(this.db, this.clock);
    this.grants = new GrantTable(this.db, this.clock);
    this.turns = new TurnTable(this.db, this.clock);
    this.blocks = new BlockFolder(this.db, path.join(folder, 'blocks'));
    this.offline = new OfflineTable(this.db, this.clock);
    this.noteGroups = new NoteGroupTable(this.db, this.clock);
    this.notes = new NoteTable(this.db, this.accounts, this.clock);
    const { drive, blobs, grants, blocks, activity, shares, inboxes, library } = this;
    const whole = <T>(work: () => T) => this.whole(work);
    const commits = new SharedCommits(this.db);
    const together = <T>(work: () => T) => commits.add(work);
    this.shareGroups = new ShareGroups({ clock, drive, nodes, groups, shares, rights, whole });
    this.safeBox = new SafeBox({
      clock,
      drive,
      nodes,
      safeBoxes,
      shares,
      inboxes,
      library,
      activity,
      grants,
      rights,
      whole,
    });
    this.uploads = new Uploads({
      clock,
      drive,
      nodes,
      blobs,
      grants,
      turns: this.turns,
      blocks,
      activity,
      rights,
      whole,
      together,
    });
  }

  /** With its two top folders and nothing in them. */
  addAccount(provider: Provider, info: AccountInfo): Account {
    const [root, main] = [newKey(), newKey()];
    const now = this.clock.now();
    return this.whole(() => {
      const uid = this.accounts.add({ provider, root, main, info });
      const folder = { uid, is_dir: 1, created: now, modified: now } as const;
      this.nodes.add({ ...folder, parent: '', name: String(uid) }, 0, root);
      this.nodes.add({ ...folder, parent: root, name: 'Harbel' }, 0, main);
      this.nodes.addTotals(root, { size: 0, files: 0, dirs: 1, subDirs: 1 }, 0);
      return this.accounts.get(uid)!;
    });
  }

  addFeedback(uid: number | undefined, text: string): void {
    this.db.prepare('INSERT INTO feedback VALUES (?, ?, ?)').run(this.clock.now(), uid ?? null, text);
  }

  /** A random secret that stays the same for this folder. */
  secret(name: string): Buffer {
    this.db.prepare('INSERT OR IGNORE INTO secrets VALUES (?, ?)').run(name, randomBytes(32));
    return this.db.prepare('SELECT value FROM secrets WHERE name = ?').pluck().get(name) as Buffer;
  }

  /** All that the work writes, or nothing. */
  whole<T>(work: () => T): T {
    return this.db.transaction(work)();
  }

  /** What nobody can reach any more goes. */
  tidy(): void {
    this.sessions.dropExpired();
    this.unlocks.dropExpired();
    this.tries.dropOld();
    this.links.dropExpired();
    this.grants.dropExpired();
    this.turns.dropOld();
    this.blocks.dropOld();
    this.offline.dropUnused();
    const contents = this.nodes.contents();
    // Else a loss of power would bring back files whose contents are gone.
    this.save();
    for (const kept of this.keptOfContents) kept.keepOnly(contents);
  }

  /** Contents go as soon as nothing uses them: some users bring gigabytes and take them away again. Answers its stop. */
  dropUnusedContents(): () => void {
    const timer = setInterval(() => {
      if (this.keeping) return;
      const unused = whenThereIsRoom(() => this.leftContents.takeUnused()) ?? [];
      // Else a loss of power would bring back files whose contents are gone.
      if (unused.length) this.save();
      for (const sha of unused) for (const kept of this.keptOfContents) kept.remove(sha);
    }, 1000);
    return () => clearInterval(timer);
  }

  /** Until the work is over, all contents stay: it may need one whose only other file is deleted meanwhile. */
  async keepingContents(work: () => Promise<void>): Promise<void> {
    this.keeping++;
    await work().finally(() => this.keeping--);
  }

  /** What was written outlives a loss of power half a minute later at most. Answers its stop. */
  saveRegularly(): () => void {
    const timer = setInterval(() => this.save(), 30_000);
    return () => clearInterval(timer);
  }

  private save(): void {
    whenThereIsRoom(() => this.db.pragma('wal_checkpoint'));
  }

  private get keptOfContents(): BlobFolder[] {
    return [this.blobs, this.pdfs, ...Object.values(this.scaled)];
  }

  get isOpen(): boolean {
    return this.db.open;
  }

  close(): void {
    this.db.close();
  }
}

/** A full disk has room again some time, and the next turn does all. */
function whenThereIsRoom<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}
