import { giveUpAfter } from '../../../common/limit';
import { markdownNoteType } from '../../../common/wire/harbelNote';
import type { UserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { md5Hex } from '../../foundation/crypto/digests';
import { translate } from '../../foundation/i18n/i18n';
import { failureText, withReason } from '../../foundation/network/failureText';
import type { NetworkService } from '../../foundation/network/NetworkService';
import type { AppStore } from '../../foundation/store/appState';
import type { ShareCreateInput } from '../../share/records';
import {
  NoteAddFailedError,
  NoteDeleteFailedError,
  NoteDetailFailedError,
  NoteModifyFailedError,
  NoteMoveGroupFailedError,
} from '../errors';
import { noteActions } from '../noteSlice';
import type { NoteChanges, NoteEditorType, NoteItem, NotePreview } from '../records';
import { editorTypeOf, localNoteItem, unsentFields } from './mapNotes';
import type { NoteApi } from './NoteApi';
import { NoteGroups } from './NoteGroups';
import { NoteLists } from './NoteLists';
import { type NoteRecord, NoteRecords } from './NoteRecords';
import { NoteSaver } from './NoteSaver';
import { NoteSaving } from './NoteSaving';
import { defaultTitleOf, UnsentNotes } from './unsent';

export interface NoteServiceNeeds {
  api: NoteApi;
  store: AppStore;
  storage: UserScopedStorage;
  network: Pick<NetworkService, 'onStatusChange'>;
  /** Shows people a notice, or why something didn't work. */
  tell(notice: string): void;
  tellFailure(problem: string): void;
  /** It was deleted or restored. */
  onNoteRemoved(): void;
}

const richTextNoteType = 2;

export const noteServiceToken = createServiceToken<NoteService>('NoteService');

/**
 * The notes of the account. What is typed belongs to it from the first letter on: `unsent` keeps it, `saving` decides
 * when it is sent, and `saver` how, so that nobody's words get lost. An id is any that the note ever had.
 */
export class NoteService {
  readonly lists: NoteLists;
  readonly groups: NoteGroups;
  private readonly records = new NoteRecords({
    onIdentified: ({ key, serverId }) =>
      this.needs.store.dispatch(noteActions.noteIdentified({ key, serverId })),
    onReplaced: (note, content) => this.unsent.change(note, { content, title: note.title, isMoved: true }),
  });
  private readonly unsent: UnsentNotes;
  private readonly saving: NoteSaving;

  constructor(private readonly needs: NoteServiceNeeds) {
    const { api, store, storage, network, tell, tellFailure } = needs;
    const { records } = this;
    const update = (note: NoteRecord, changes: Partial<NoteItem>) =>
      store.dispatch(noteActions.noteUpdated({ key: note.key, changes }));
    this.unsent = new UnsentNotes({
      records,
      storage,
      onChange: note => {
        update(note, { dirty: true });
        this.saving.soon(note);
      },
      show: note => update(note, unsentFields(note)),
    });
    const saver = new NoteSaver({
      api,
      records,
      unsent: this.unsent,
      onParted: theirs => this.saving.lookLater(theirs),
      onDoubled: ({ serverId }) => void this.deleteNote(serverId).catch(() => {}),
      onSaved: note => {
        const { isUnsent, groupId, title } = note;
        // It may have been moved or renamed elsewhere.
        update(note, { dirty: isUnsent, groupId, ...(!isUnsent && { title, updatedAt: note.told?.mtime }) });
      },
      onAdded: note => {
        this.groups.recount();
        if (!note.isParted) return;
        // The list still lacks what somebody else has written.
        this.lists.loadAnew().catch(() => {});
        tell(translate('笔记「{{title}}」在别处也有修改，已另存为新笔记', { title: note.title }));
        note.isParted = undefined;
      },
    });
    this.saving = new NoteSaving({
      saver,
      unsent: this.unsent,
      network,
      onSaving: note => store.dispatch(noteActions.savingChanged(note ? records.idOf(note.key) : null)),
      tell: reason => tellFailure(withReason(translate('修改笔记失败'), reason)),
    });
    const { unsent, saving } = this;
    this.lists = new NoteLists({
      api,
      store,
      records,
      unsent,
      saving,
      onUnreadable: this.tellUnreadable,
    });
    this.groups = new NoteGroups({ api, store, lists: this.lists });
  }

  createNote(kind: NoteEditorType): NoteItem {
    const isMarkdown = kind === 'markdown';
    const noteType = isMarkdown ? markdownNoteType : richTextNoteType;
    const content = isMarkdown ? translate('# 无标题') : `<p>${translate('无标题')}</p>`;
    const title = defaultTitleOf(noteType);
    const note = localNoteItem(this.records.begin({ noteType, title, summary: '', groupId: 0, content }));
    this.needs.store.dispatch(noteActions.noteAdded(note));
    return note;
  }

  /** Also for another page, which then leads to the notes. */
  selectNote(noteId: string): void {
    this.lists.select(noteId).catch(this.tellUnreadable);
  }

  /**
   * What was typed, and into which text, or a title that somebody gave. It counts at once and is saved soon.
   */
  updateNote(noteId: string, changes: NoteChanges, before?: string): void {
    const note = this.records.find(noteId);
    if (!note) return;
    const { notes } = this.needs.store.getState().note;
    const shown = notes.find(({ key }) => key === note.key);
    const text = note.content ?? (shown?.contentFetched ? shown.content : undefined);
    const isKnown = 'title' in changes ? changes.title === note.title : changes.content === text;
    if (isKnown) return;
    // Newer words from elsewhere aren't in it yet, so it may not replace them.
    if (before !== undefined && text !== undefined && before !== text)
      note.base = { mtime: 0, md5: md5Hex(before), length: before.length };
    this.unsent.change(note, changes);
  }

  async saveNote(noteId: string): Promise<void> {
    const note = this.records.find(noteId);
    if (!note) return;
    const isNew = !note.serverId;
    await this.saving.now(note).catch(cause => {
      if (isNew) throw new NoteAddFailedError(cause, withReason(translate('新建笔记失败'), cause));
      throw new NoteModifyFailedError(cause, withReason(translate('修改笔记失败'), cause));
    });
  }

  /** What was written is shown also while the service lacks it. */
  async loadNoteDetailForPreview(noteId: string): Promise<NotePreview> {
    const note = this.records.find(noteId);
    if (note?.isUnsent) void this.saving.now(note).catch(() => {});
    if (note?.content !== undefined) {
      return { content: note.content, editorType: editorTypeOf(note.noteType) };
    }
    try {
      const item = await this.needs.api.getDetail(this.records.idOf(noteId));
      this.records.meet(item);
      return item;
    } catch (cause) {
      throw new NoteDetailFailedError(cause, failureText(cause));
    }
  }

  /** Answers what the share dialog shall make a link to. */
  async shareNote(noteId: string): Promise<ShareCreateInput> {
    const note = this.records.find(noteId);
    if (note) await this.saveNote(noteId);
    const serverId = note ? note.serverId : noteId;
    if (!serverId) throw new NoteAddFailedError(undefined, translate('请先保存笔记'));
    return { fileList: [], noteList: [serverId], shareName: note?.title || translate('无标题笔记') };
  }

  /** What was written last goes with it, so that it can be restored. A note that nobody wrote in just goes. */
  async deleteNote(noteId: string): Promise<void> {
    const note = this.records.find(noteId);
    await this.inTurn(
      async () => {
        if (note) await this.saving.finish(note);
        const revision = note?.revision;
        const serverId = note ? note.serverId : noteId;
        if (serverId) await this.needs.api.deleteNote(serverId);
        // Otherwise the service doesn't take its text, and somebody wants to be rid of it.
        if (note?.isUnsent && note.revision === revision) this.unsent.drop(note);
      },
      cause => new NoteDeleteFailedError(cause, withReason(translate('删除笔记失败'), cause)),
    );
    this.remove(noteId);
  }

  async restoreNote(noteId: string): Promise<void> {
    await this.inTurn(
      () => this.needs.api.restoreNote(this.records.idOf(noteId)),
      cause => new NoteDeleteFailedError(cause, withReason(translate('还原笔记失败'), cause)),
    );
    this.remove(noteId, true);
  }

  async permanentDeleteNote(noteId: string): Promise<void> {
    await this.inTurn(
      () => this.needs.api.clearNote(this.records.idOf(noteId)),
      cause => new NoteDeleteFailedError(cause, withReason(translate('永久删除失败'), cause)),
    );
    this.remove(noteId);
  }

  /** A note that the service lacks takes its group along when it is saved first. */
  async moveNoteToGroup(noteId: string, groupId: number): Promise<void> {
    const note = this.records.find(noteId);
    if (!note) return;
    const { api, store } = this.needs;
    await this.inTurn(
      async () => {
        if (!note.serverId) {
          note.groupId = groupId;
          if (note.isUnsent) this.unsent.change(note, { groupId, isMoved: true });
          return;
        }
        await this.saving.finish(note);
        await api.moveNoteToGroup(note.serverId, groupId);
        note.groupId = groupId;
      },
      cause => new NoteMoveGroupFailedError(cause, withReason(translate('移动笔记失败'), cause)),
    );
    store.dispatch(noteActions.noteMoved({ key: note.key, groupId }));
    this.groups.recount();
  }

  /** Whatever is unsent, as far as the service can be reached in that time. Never fails. */
  async saveWithin(limitMs: number): Promise<void> {
    const limit = new Promise<void>(resolve => giveUpAfter(limitMs, resolve));
    await Promise.race([this.saving.saveAll(), limit]);
  }

  /** What the last page of the account couldn't save. */
  saveLeftOver(): Promise<void> {
    return this.saving.saveLeftOver();
  }

  /** Nothing that was written up to now gets lost, whatever happens to the page. */
  keep(): void {
    this.unsent.keep();
  }

  /** The page goes. */
  leave(): void {
    this.unsent.leave();
    void this.saving.saveAll();
  }

  dispose(): void {
    this.saving.dispose();
    this.keep();
  }

  /** For somebody who has chosen a note on another page and doesn't get to see it. */
  private readonly tellUnreadable = (error: unknown): void =>
    this.needs.tellFailure(withReason(translate('笔记加载失败'), error));

  /** No save comes between. */
  private async inTurn(work: () => Promise<void>, explain: (cause: unknown) => Error): Promise<void> {
    await this.saving.turns.take(work, { isUrgent: true }).catch(cause => {
      throw explain(cause);
    });
  }

  /** Takes it off the list. What was written in it since it was deleted elsewhere is still to be saved. */
  private remove(noteId: string, isRestored = false): void {
    const note = this.records.find(noteId);
    // One that the service has had stays known: its editor may still tell last words, and an older save may come.
    if (note?.serverId === '' && !note.isUnsent) this.records.forget(note);
    // Its neighbour opens in its place.
    this.unsent.passOn();
    this.needs.store.dispatch(noteActions.noteRemoved({ key: note?.key ?? noteId, isRestored }));
    this.groups.recount();
    this.needs.onNoteRemoved();
  }
}
