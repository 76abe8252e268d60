import { md5Hex, md5HexInTurns } from '../../foundation/crypto/digests';
import { RequestProtocolError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { notePageSize } from '../noteSlice';
import type { NoteItem } from '../records';
import { isOther, type NoteApi, type NoteText } from './NoteApi';
import { forgetSent, isCurrent, longestDelay, type NoteRecord, type NoteRecords } from './NoteRecords';
import type { UnsentNotes } from './unsent';

/** So many letters take their time in each step of a save. */
const longText = 50_000;
/** And so many take long to fetch. */
const veryLongText = 500_000;

const breath = () => new Promise(resolve => setTimeout(resolve));

export interface NoteSaverNeeds {
  api: Pick<NoteApi, 'getDetail' | 'isGone' | 'listNotes' | 'addNote' | 'modifyNote'>;
  records: NoteRecords;
  unsent: UnsentNotes;
  /** What somebody else has written is another note from here on. */
  onParted(theirs: NoteRecord): void;
  /** An earlier first save has come late, and made a second note. */
  onDoubled(second: NoteItem): void;
  onSaved(note: NoteRecord): void;
  /** The service has one more note. */
  onAdded(note: NoteRecord): void;
}

/**
 * Brings a note's newest text to the service, which replaces whatever it has. So the client looks first. Where somebody
 * else has written meanwhile, they may still be writing: what was written here goes on in a note of its own.
 */
export class NoteSaver {
  constructor(private readonly needs: NoteSaverNeeds) {}

  /** One note at a time. More may have been typed meanwhile; then the note is still unsent. */
  async save(note: NoteRecord): Promise<void> {
    if (!note.isUnsent) {
      await this.lookAgain(note);
      return;
    }
    if (!note.serverId) {
      await this.add(note);
      return;
    }
    const { serverId } = note;
    try {
      await this.replace(note);
    } catch (error) {
      if (!(await this.needs.api.isGone(serverId, error))) throw error;
      await this.addAnew(note, error);
    }
  }

  private async replace(note: NoteRecord, refused?: SaveBase & { error: unknown }): Promise<void> {
    const askedAt = Date.now();
    // Somebody may have written between two saves that are seconds apart. Looking costs next to nothing, unless it is long.
    const isSure = note.content !== undefined && note.content.length > veryLongText && isCurrent(note);
    const there = isSure ? undefined : await this.look(note);
    if (there && isContinued(note, there)) note.content = undefined;
    if (there && isForeign(note, there)) {
      this.needs.onParted(this.needs.records.part(note, there));
      this.needs.unsent.change(note, {});
      await this.add(note);
      return;
    }
    if (there && isRenamed(note, there)) note.title = there.title;
    if (there && isSame(note, there)) {
      const { revision, content } = note;
      const isOwnText = content !== undefined;
      const { title, md5, content: contentThere } = there;
      const found = { askedAt, revision, md5, isOwnText, title, content: contentThere };
      this.confirm(note, found, there.updatedAt);
      return;
    }
    // Nobody else has saved, so the service has another reason, and would refuse it for ever.
    if (refused && there?.updatedAt === refused.baseMtime && there?.groupId === refused.baseGroupId)
      throw refused.error;
    const sent = await this.beginSending(note, there);
    const knownGroupId = note.isMoved ? undefined : note.groupId;
    const base: SaveBase = {
      baseMtime: there?.updatedAt ?? note.base?.mtime,
      baseGroupId: there?.groupId ?? knownGroupId,
    };
    try {
      const asked = this.needs.api.modifyNote(note.serverId, sent.text, {
        localMtime: note.changedAt,
        ...base,
      });
      const { noteMtime } = await answerTo(asked, note);
      this.confirm(note, sent, noteMtime);
    } catch (error) {
      if (!isOther(error)) throw error;
      forgetSent(note, sent.md5);
      note.told = undefined;
      await this.replace(note, { ...base, error });
    }
  }

  /** The service has all of it, unless an older text has come after all. */
  private async lookAgain(note: NoteRecord): Promise<void> {
    const { api, records, unsent } = this.needs;
    const askedAt = Date.now();
    const { revision } = note;
    try {
      const there = await api.getDetail(note.serverId, { length: note.latest?.length });
      // Otherwise something newer may have been saved meanwhile.
      if (note.revision === revision) records.meet(there);
    } catch (error) {
      if (!(await api.isGone(note.serverId, error))) throw error;
    }
    await this.findSecond(note);
    if (note.isUnsent || note.doubtUntil! > askedAt) return;
    Object.assign(note, sure());
    unsent.drop(note);
  }

  /** Lists begin with what was changed last. */
  private async findSecond({ serverId, repeated }: NoteRecord): Promise<void> {
    const { api, records, onDoubled } = this.needs;
    if (!repeated) return;
    const { items } = await api.listNotes(0, notePageSize);
    for (const item of items) {
      const isSecond =
        item.serverId !== serverId && item.createdAt > repeated.after && repeated.sent.includes(item.md5);
      if (isSecond && !records.find(item.serverId)?.isUnsent) onDoubled(item);
    }
  }

  /** What the service has. From then on it may be replaced, unless somebody else has written there. */
  private async look(note: NoteRecord): Promise<NoteItem> {
    const { api, records, unsent } = this.needs;
    const there = await api.getDetail(note.serverId, { length: note.content?.length });
    records.meet(there);
    // Its title may still have to be made from its text.
    unsent.passOn();
    // Otherwise only a title was given, and the page may show an older body.
    if (note.content !== undefined && !isForeign(note, there)) {
      // An unanswered save has brought it: should the same text come again, somebody else has written it.
      if (there.md5 !== note.base?.md5 && there.content !== note.content) forgetSent(note, there.md5);
      note.base = { mtime: there.updatedAt, md5: there.md5, length: there.content.length };
    }
    return there;
  }

  /** The first save. An earlier one may have worked though its answer never came: then a list has it. */
  private async add(note: NoteRecord): Promise<void> {
    const { api, records } = this.needs;
    if (note.sent.length) await this.readLists(note);
    if (note.serverId) {
      await this.save(note);
      return;
    }
    const sent = await this.beginSending(note);
    const { noteId, noteMtime } = await answerTo(api.addNote(sent.text), note);
    forgetSent(note, sent.md5);
    records.identify(note, noteId);
    this.confirm(note, sent, noteMtime);
  }

  /** Until the note is found. They begin with what was changed last. */
  private async readLists(note: NoteRecord): Promise<void> {
    const { api, records } = this.needs;
    for (let offset = 0; !note.serverId; ) {
      const { items, finished } = await api.listNotes(offset, notePageSize);
      for (const item of items) records.meet(item);
      const last = items.at(-1);
      if (finished || !last || last.updatedAt <= note.begunAfter!) return;
      offset += items.length;
    }
  }

  /** Somebody has deleted it elsewhere, but what was written here counts. */
  private async addAnew(note: NoteRecord, error: unknown): Promise<void> {
    if (note.content === undefined) {
      // There is nothing but a new title.
      this.needs.unsent.drop(note);
      this.needs.onSaved(note);
      throw error;
    }
    this.needs.unsent.change(note, { serverId: '' });
    await this.add(note);
  }

  /** What is sent was stored before: the client may end before the answer comes. */
  private async beginSending(note: NoteRecord, there?: NoteItem): Promise<Sent & { text: NoteText }> {
    const { content: bodyThere = '' } = there ?? {};
    // Somebody is typing meanwhile.
    const isLong = (note.content ?? bodyThere).length > longText;
    if (isLong) await breath();
    this.needs.unsent.passOn();
    // A note that only got a new title keeps the body that the service has.
    const { noteType, summary, groupId, revision, told, content = bodyThere } = note;
    const text = { noteType, title: titleToSend(note), summary, content, groupId };
    const isOwnText = note.content !== undefined;
    if (isLong) await breath();
    const md5 = await md5HexInTurns(content);
    if (isLong) await breath();
    // What somebody else has written is no text of ours, though it is sent with a new title.
    if (!isOwnText && note.base?.md5 !== md5) note.unseen = md5;
    note.ownTitles = [...(note.ownTitles ?? []), ...(told ? [told.title] : []), text.title];
    this.needs.unsent.beforeSending(note, md5);
    if (isLong) await breath();
    return { askedAt: Date.now(), revision, md5, isOwnText, title: text.title, content, text };
  }

  private confirm(note: NoteRecord, sent: Sent, mtime: number): void {
    const { askedAt, revision, md5, isOwnText, title, content } = sent;
    const { records, unsent, onSaved, onAdded } = this.needs;
    const isFirst = note.begunAfter !== undefined;
    records.hear(note, title, mtime);
    // The page may still show an older body than the one that was only given a new title.
    if (isOwnText || note.base?.md5 === md5) note.base = { mtime, md5, length: content.length };
    if (isOwnText) note.unseen = undefined;
    note.begunAfter = undefined;
    note.ownTitles = undefined;
    forgetSent(note, md5);
    // An older text that is still on its way would replace this one: only a later look can tell.
    if ((note.sent.length || note.repeated) && (note.doubtUntil ?? 0) > askedAt) note.latest = content;
    else Object.assign(note, sure());
    if (note.revision === revision) unsent.drop(note);
    onSaved(note);
    if (isFirst) onAdded(note);
  }
}

async function answerTo<Answer>(asked: Promise<Answer>, note: NoteRecord): Promise<Answer> {
  try {
    return await asked;
  } catch (error) {
    // What the service has refused isn't on its way any more.
    if (!(error instanceof RequestProtocolError)) note.doubtUntil = Date.now() + longestDelay;
    throw error;
  }
}

/** What the service had when a save was sent. */
interface SaveBase {
  baseMtime?: number;
  baseGroupId?: number;
}

interface Sent {
  askedAt: number;
  revision: number;
  md5: string;
  /** It is what was written here. */
  isOwnText: boolean;
  title: string;
  content: string;
}

/** Nothing older is on its way. */
const sure = (): Partial<NoteRecord> => ({
  sent: [],
  doubtUntil: undefined,
  latest: undefined,
  repeated: undefined,
});

const titleToSend = ({ title }: NoteRecord) => title || translate('无标题');

const isSame = (note: NoteRecord, there: NoteItem) =>
  there.content === (note.content ?? there.content) &&
  there.title === titleToSend(note) &&
  there.groupId === note.groupId;

/** Somebody else has renamed it since a save whose answer never came, and nobody has here. */
const isRenamed = ({ title, ownTitles = [] }: NoteRecord, there: NoteItem) =>
  title === ownTitles.at(-1) && !ownTitles.includes(there.title);

/** It has words that nobody has seen here. */
const isForeign = ({ content, base, sent, unseen }: NoteRecord, there: NoteItem) =>
  content !== undefined &&
  there.content !== content &&
  there.updatedAt !== base?.mtime &&
  there.md5 !== base?.md5 &&
  (!sent.includes(there.md5) || there.md5 === unseen);

/**
 * Somebody else has written on in a text that was sent from here and has arrived after all. That can only be told of a
 * text that has grown: the words of a shortened one also stand in the body before it.
 */
const isContinued = (note: NoteRecord, there: NoteItem) =>
  isForeign(note, there) &&
  note.content!.length > (note.base?.length ?? Infinity) &&
  there.content.includes(note.content!) &&
  note.sent.includes(md5Hex(note.content!));
