import { md5Hex } from '../../foundation/crypto/digests';
import type { NoteItem } from '../records';
import { LocalNoteIds } from './LocalNoteIds';

/** What the page knows of a note, in whatever list it stands, or in none. Times are the service's, in milliseconds. */
export interface NoteRecord {
  /** Its first id here. It never changes. */
  readonly key: string;
  /** Empty as long as the service doesn't have the note. */
  serverId: string;
  readonly noteType: number;
  title: string;
  summary: string;
  groupId: number;
  /** The group was chosen here, and the service doesn't know. */
  isMoved?: boolean;
  /** When something was last typed, by this machine's clock. */
  changedAt: number;
  /** Something of it isn't confirmed by the service. */
  isUnsent: boolean;
  /** Counts the changes made here. */
  revision: number;
  /** The text, as long as the service lacks it. Missing when only the title was changed. */
  content?: string;
  /** The service's body that the page's text continues, or may replace. Lists don't tell how long it is. */
  base?: { mtime: number; md5: string; length?: number };
  /** The digest of each body that was sent from here without an answer. */
  sent: string[];
  /** The digest of somebody else's body that was sent from here with a new title: the page may lack its words. */
  unseen?: string;
  /** The titles that the service may have unless somebody else renames the note. The last save sent the last one. */
  ownTitles?: string[];
  /** Until then a body that was sent without an answer may still arrive, and replace a newer one. */
  doubtUntil?: number;
  /** The newest text that the service is known to have had, as long as there is a `doubtUntil`. */
  latest?: string;
  /** What the service said last, and when that was by this machine's clock. */
  told?: { title: string; mtime: number; at: number };
  /** The latest time that the service had told when this note was begun here. Gone once it has the note. */
  begunAfter?: number;
  /** Its first save was repeated. An earlier one, with such a digest, may still make a second note after that time. */
  repeated?: { after: number; sent: string[] };
  /** It goes on with what was written here in a note that somebody else has changed. */
  isParted?: boolean;
}

type NewNote = Pick<NoteRecord, 'noteType' | 'title' | 'summary' | 'groupId' | 'content'>;

/** In milliseconds: so long after its failure a save may still arrive, when something on its way has held it back. */
export const longestDelay = 5 * 60_000;
/** So long after the service has told of a note, nobody is expected to have changed it elsewhere. */
const freshFor = 10_000;

/** As far as one knows without asking, the service still has what the page's text continues. */
export const isCurrent = ({ told, base, doubtUntil }: NoteRecord): boolean =>
  doubtUntil === undefined &&
  told !== undefined &&
  told.mtime === base?.mtime &&
  Math.abs(Date.now() - told.at) < freshFor;

/** The service lacks something of it, or may lose it again. */
export const isPending = ({ isUnsent, doubtUntil }: NoteRecord): boolean =>
  isUnsent || doubtUntil !== undefined;

/** One save with this digest has arrived, and won't come any more. */
export function forgetSent({ sent }: NoteRecord, md5: string): void {
  const place = sent.indexOf(md5);
  if (place >= 0) sent.splice(place, 1);
}

const untouched = () => ({ isUnsent: false, revision: 0, sent: [] });

interface NoteRecordsNeeds {
  /** The service has a note for the first time, or anew, or has it no longer. */
  onIdentified(note: NoteRecord): void;
  /** An older text from here has come late and replaced the latest one. */
  onReplaced(note: NoteRecord, latest: string): void;
}

/** All notes that the page has met. They are found by each id that they ever had. */
export class NoteRecords {
  /** The latest that the service has told. What it makes from now on is younger. */
  latestTime = 0;
  private readonly byId = new Map<string, NoteRecord>();
  private readonly localIds = new LocalNoteIds();

  constructor(private readonly needs: NoteRecordsNeeds) {}

  find(id: string): NoteRecord | undefined {
    return this.byId.get(id);
  }

  /** The id that lists and screens know it by at present. */
  idOf(id: string): string {
    const note = this.byId.get(id);
    return note ? note.serverId || note.key : id;
  }

  all(): NoteRecord[] {
    return [...new Set(this.byId.values())];
  }

  newKey(): string {
    return this.localIds.make();
  }

  begin(note: NewNote): NoteRecord {
    return this.add({ ...note, ...untouched(), key: this.newKey(), serverId: '', changedAt: Date.now() });
  }

  add(note: NoteRecord): NoteRecord {
    this.byId.set(note.key, note);
    if (note.serverId) this.byId.set(note.serverId, note);
    return note;
  }

  /** What the service says of a note. What was changed here since then counts more. */
  meet(item: NoteItem): NoteRecord {
    const { serverId, noteType, title, summary, groupId, createdAt, updatedAt } = item;
    const known = this.byId.get(serverId);
    const note =
      // Otherwise somebody else had deleted it, and what was written here has gone on in a new one.
      (known?.serverId === serverId ? known : undefined) ??
      this.findSent(item) ??
      this.add({
        key: this.newKey(),
        serverId,
        noteType,
        title,
        summary,
        groupId,
        ...untouched(),
        changedAt: updatedAt,
      });
    this.latestTime = Math.max(this.latestTime, createdAt);
    this.hear(note, title, updatedAt);
    if (note.content === undefined && note.latest !== undefined) {
      if (note.sent.includes(item.md5) && item.md5 !== md5Hex(note.latest))
        this.needs.onReplaced(note, note.latest);
      else if (item.contentFetched) note.latest = item.content;
    }
    if (!note.isMoved) note.groupId = groupId;
    if (!note.isUnsent) Object.assign(note, { title, summary });
    return note;
  }

  /** The service has told what the note is called there, and when it was last changed. */
  hear(note: NoteRecord, title: string, mtime: number): void {
    this.latestTime = Math.max(this.latestTime, mtime);
    note.told = { title, mtime, at: Date.now() };
  }

  identify(note: NoteRecord, serverId: string): void {
    if (note.serverId === serverId) return;
    // Another first save with one of these texts may still come.
    if (note.sent.length) note.repeated = { after: note.begunAfter!, sent: note.sent.splice(0) };
    note.serverId = serverId;
    this.byId.set(serverId, note);
    this.needs.onIdentified(note);
  }

  /** From here on it is another note than the service's, which keeps what is known of its body. */
  part(note: NoteRecord, there: NoteItem): NoteRecord {
    this.byId.delete(note.serverId);
    const { sent, doubtUntil } = note;
    Object.assign(note, { serverId: '', isParted: true, sent: [], doubtUntil: undefined, latest: undefined });
    this.needs.onIdentified(note);
    return Object.assign(this.meet(there), { sent, doubtUntil, latest: doubtUntil && there.content });
  }

  forget(note: NoteRecord): void {
    for (const [id, known] of this.byId) if (known === note) this.byId.delete(id);
  }

  /** A first save may have worked though its answer hasn't come. */
  private findSent({ serverId, createdAt, updatedAt, md5 }: NoteItem): NoteRecord | undefined {
    const sent = this.all().find(
      note => !note.serverId && createdAt > (note.begunAfter ?? Infinity) && note.sent.includes(md5),
    );
    if (!sent) return undefined;
    forgetSent(sent, md5);
    sent.base = { mtime: updatedAt, md5 };
    this.identify(sent, serverId);
    return sent;
  }
}
