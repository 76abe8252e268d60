import { failureText } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import { NoteDetailFailedError, NoteListFailedError } from '../errors';
import { noteActions, notePageSize, noteRecycleGroup } from '../noteSlice';
import type { NoteItem } from '../records';
import { localNoteItem, unsentFields } from './mapNotes';
import { isUnknownNote, type NoteApi, type NoteListPage } from './NoteApi';
import { isCurrent, type NoteRecords } from './NoteRecords';
import type { NoteSaving } from './NoteSaving';
import type { UnsentNotes } from './unsent';

interface NoteListsNeeds {
  api: Pick<NoteApi, 'listNotes' | 'getRecycle' | 'getDetail'>;
  store: AppStore;
  records: NoteRecords;
  unsent: UnsentNotes;
  saving: NoteSaving;
  /** Hears why a note that was chosen elsewhere can't be shown. */
  onUnreadable(error: unknown): void;
}

/**
 * The notes that are shown. Answers of the service are only laid under what was written here when they go into the
 * store, in one step: somebody may be typing all the while.
 */
export class NoteLists {
  /** Only the newest list counts, and only the newest choice. */
  private lists = 0;
  private choices = 0;
  private readonly fetches = new Map<string, Promise<NoteItem>>();

  constructor(private readonly needs: NoteListsNeeds) {}

  get isRecycle(): boolean {
    return this.state.selectedGroupId === noteRecycleGroup.id;
  }

  /** The list and the open note as the service has them. */
  async load(): Promise<void> {
    void this.needs.saving.saveAll();
    await this.loadAnew();
    const { selectedNoteId } = this.state;
    if (selectedNoteId) await this.loadDetail(selectedNoteId);
  }

  /** From the beginning. What is shown stays until the new list is there. */
  loadAnew(): Promise<void> {
    return this.loadPage(0);
  }

  async loadMore(): Promise<void> {
    const { finished, loading, initialized, nextOffset } = this.state;
    if (!finished && !loading && initialized) await this.loadPage(nextOffset);
  }

  async switchGroup(groupId: number): Promise<void> {
    this.choices++;
    this.dispatch(noteActions.selectedGroupChanged(groupId));
    await this.load();
  }

  /** One that the list hasn't come to yet is shown on top of all notes. */
  async select(noteId: string): Promise<void> {
    const choice = ++this.choices;
    this.needs.unsent.passOn();
    const id = this.needs.records.idOf(noteId);
    const { initialized, notes, selectedGroupId } = this.state;
    if (initialized && !notes.some(hasId(id))) {
      if (selectedGroupId !== 0) {
        this.dispatch(noteActions.selectedGroupChanged(0));
        this.dispatch(noteActions.noteSelected(id));
        return this.load();
      }
      const item = await this.fetch(id);
      if (choice !== this.choices) return;
      this.dispatch(noteActions.noteAdded(this.present(item)));
    }
    this.dispatch(noteActions.noteSelected(id));
  }

  /** The body, unless the page has the newest one. */
  async loadDetail(noteId: string): Promise<void> {
    const note = this.needs.records.find(noteId);
    const isNewest = note && (!note.serverId || note.content !== undefined || isCurrent(note));
    if (isNewest && this.shownAs(note.key)?.contentFetched) return;
    const item = this.present(await this.fetch(this.needs.records.idOf(noteId)));
    this.dispatch(noteActions.noteUpdated({ key: item.key, changes: item }));
  }

  private async loadPage(offset: number): Promise<void> {
    const turn = ++this.lists;
    this.dispatch(noteActions.listStarted());
    try {
      const { items, totalCount, finished, selected } = await this.askForPage(offset);
      if (turn !== this.lists) return;
      const page = { nextOffset: offset + items.length, totalCount, finished: finished || !items.length };
      const notes = [...(selected ? [selected] : []), ...items].map(item => this.present(item));
      if (offset) this.dispatch(noteActions.listFulfilledMore({ ...page, items: notes }));
      else
        this.dispatch(noteActions.listFulfilledFirst({ ...page, items: [...this.neverSaved(), ...notes] }));
    } catch (cause) {
      if (turn !== this.lists) return;
      this.dispatch(noteActions.listRejected({ error: failureText(cause) }));
      if (!this.state.initialized) this.showUnsent();
      throw new NoteListFailedError(cause);
    }
  }

  /** With the open note, which stays open also when it stands further down. */
  private async askForPage(offset: number): Promise<NoteListPage & { selected?: NoteItem }> {
    const { api, saving } = this.needs;
    for (;;) {
      const { selectedGroupId, selectedNoteId } = this.state;
      const { done } = saving.turns;
      const page = this.isRecycle
        ? await api.getRecycle(offset, notePageSize)
        : await api.listNotes(offset, notePageSize, selectedGroupId);
      const isListed = offset > 0 || selectedNoteId === null || page.items.some(hasId(selectedNoteId));
      const selected = isListed ? undefined : await this.findSelected(selectedNoteId);
      // An answer may not know of what was saved or deleted while it was on its way.
      if (done === saving.turns.done && selectedNoteId === this.state.selectedNoteId)
        return { ...page, selected };
    }
  }

  /** Whatever group it belongs to. It may have been chosen on another page, or be gone. */
  private async findSelected(noteId: string): Promise<NoteItem | undefined> {
    const note = this.needs.records.find(noteId);
    if (note?.serverId === '') return undefined;
    const shown = this.state.notes.find(hasId(noteId));
    try {
      return await this.fetch(noteId);
    } catch (error) {
      const { cause } = error as Error;
      if (shown && !isUnknownNote(cause)) throw cause;
      if (!shown) this.needs.onUnreadable(error);
      // Somebody has deleted it elsewhere, and somebody may be reading it here.
      if (!note?.isUnsent) return shown;
      // What is written there becomes a note anew, which the next list has.
      await this.needs.saving.now(note);
      return undefined;
    }
  }

  /** Callers share a running request. */
  private fetch(serverId: string): Promise<NoteItem> {
    const running = this.fetches.get(serverId);
    if (running) return running;
    const fetching = this.askForDetail(serverId).finally(() => this.fetches.delete(serverId));
    this.fetches.set(serverId, fetching);
    return fetching;
  }

  private async askForDetail(serverId: string): Promise<NoteItem> {
    const { api, records } = this.needs;
    const mtime = () => records.find(serverId)?.told?.mtime;
    try {
      for (;;) {
        const before = mtime();
        const item = await api.getDetail(serverId, { isFromRecycle: this.isRecycle });
        // Otherwise it was saved meanwhile.
        if (mtime() === before) return item;
      }
    } catch (cause) {
      throw new NoteDetailFailedError(cause, failureText(cause));
    }
  }

  /** What the service says of a note, with what was written here since, and the body that is shown already. */
  private present(item: NoteItem): NoteItem {
    const note = this.needs.records.meet(item);
    const shown = item.contentFetched ? undefined : this.shownAs(note.key);
    if (item.contentFetched && note.content === undefined) {
      note.base = { mtime: item.updatedAt, md5: item.md5, length: item.content.length };
    }
    return {
      ...item,
      key: note.key,
      ...(shown?.contentFetched && { content: shown.content, contentFetched: true }),
      ...(!this.isRecycle && unsentFields(note)),
    };
  }

  /** People can go on with what they have written, also without the service. */
  private showUnsent(): void {
    const { selectedGroupId } = this.state;
    for (const note of this.needs.unsent.all()) {
      const belongsHere = selectedGroupId === 0 || selectedGroupId === note.groupId;
      if (note.isUnsent && belongsHere && !this.shownAs(note.key))
        this.dispatch(noteActions.noteAdded(localNoteItem(note)));
    }
  }

  private neverSaved(): NoteItem[] {
    if (this.isRecycle) return [];
    const notes = this.needs.records.all().filter(({ serverId }) => !serverId);
    return notes.reverse().map(localNoteItem);
  }

  private get state() {
    return this.needs.store.getState().note;
  }

  private shownAs(key: string): NoteItem | undefined {
    return this.state.notes.find(note => note.key === key);
  }

  private dispatch(action: Parameters<AppStore['dispatch']>[0]): void {
    this.needs.store.dispatch(action);
  }
}

const hasId = (id: string) => (note: NoteItem) => note.noteId === id;
