import type { UserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { translate } from '../../foundation/i18n/i18n';
import { deriveNoteTitle } from '../deriveNoteTitle';
import { PacedWork } from '../PacedWork';
import { editorTypeOf } from './mapNotes';
import { isPending, longestDelay, type NoteRecord, type NoteRecords } from './NoteRecords';
import { StoredNotes } from './StoredNotes';

/** In milliseconds: after the last change, and at the latest after the first. */
const pause = 300;
const longestWait = 1000;

interface UnsentNeeds {
  records: NoteRecords;
  storage: UserScopedStorage;
  /** At once, at each change. */
  onChange(note: NoteRecord): void;
  /** A little later: the text as it is now, for lists and screens. */
  show(note: NoteRecord): void;
}

/**
 * Whatever somebody has written and the service hasn't confirmed. It counts from the first letter on, and outlives the
 * page, the client and the machine.
 */
export class UnsentNotes {
  private readonly storage: StoredNotes;
  /** Lists and storage have an older text of them. */
  private readonly behind = new Set<NoteRecord>();
  /** Their titles are still to be made from their texts. */
  private readonly unnamed = new Set<NoteRecord>();
  private firstChange?: number;
  private passTimer?: ReturnType<typeof setTimeout>;
  private readonly storing = new PacedWork(() => this.store());
  private isLeaving = false;

  constructor(private readonly needs: UnsentNeeds) {
    this.storage = new StoredNotes(needs.storage);
    for (const note of this.storage.read()) {
      // The last page may not have lived to see an answer.
      if (note.isUnsent && note.sent.length) note.doubtUntil = Date.now() + longestDelay;
      needs.records.add({ ...note, key: needs.records.newKey() });
    }
  }

  /** With those that the service has, and may lose again. */
  all(): NoteRecord[] {
    return this.needs.records.all().filter(isPending);
  }

  change(note: NoteRecord, changes: Partial<NoteRecord>): void {
    Object.assign(note, changes, { isUnsent: true, changedAt: Date.now() });
    note.revision++;
    if (!note.serverId) note.begunAfter ??= this.needs.records.latestTime;
    if ('content' in changes) this.unnamed.add(note);
    if ('title' in changes) this.unnamed.delete(note);
    this.behind.add(note);
    this.firstChange ??= Date.now();
    clearTimeout(this.passTimer);
    const longest = this.firstChange + longestWait - Date.now();
    this.passTimer = setTimeout(() => this.passOn(), Math.max(Math.min(pause, longest), 0));
    this.needs.onChange(note);
    this.storing.soon();
    if (this.isLeaving) this.keep();
  }

  /** From here on a text with this digest may arrive, whatever happens to the page. */
  beforeSending(note: NoteRecord, md5: string): void {
    note.sent.push(md5);
    this.storing.soon();
    this.keep();
  }

  /** The service has all of it, or it isn't wanted any more. */
  drop(note: NoteRecord): void {
    this.passOn();
    note.isUnsent = false;
    note.isMoved = undefined;
    note.content = undefined;
    note.begunAfter = undefined;
    this.storing.soon();
  }

  /** Whoever opens a note now finds all that was written in it. */
  passOn(): void {
    clearTimeout(this.passTimer);
    this.firstChange = undefined;
    this.nameAll();
    for (const note of this.behind) this.needs.show(note);
    this.behind.clear();
  }

  /** From here on nothing gets lost, whatever happens to the page. */
  keep(): void {
    this.passOn();
    this.storing.ifDue();
  }

  /** They would still be there after a quit. */
  get areKept(): boolean {
    this.keep();
    return this.storage.areKept;
  }

  /** The page goes, and editors may still tell their last words. */
  leave(): void {
    this.isLeaving = true;
    this.keep();
    this.storage.dropPictures();
  }

  private nameAll(): void {
    for (const note of this.unnamed) note.title = titleOf(note);
    this.unnamed.clear();
  }

  private store(): void {
    this.nameAll();
    this.storage.write(this.all());
  }
}

function titleOf({ content = '', noteType }: NoteRecord): string {
  const editorType = editorTypeOf(noteType);
  return deriveNoteTitle(content, editorType) || defaultTitleOf(noteType);
}

export const defaultTitleOf = (noteType: number): string =>
  editorTypeOf(noteType) === 'markdown' ? translate('无标题 Markdown') : translate('无标题笔记');
