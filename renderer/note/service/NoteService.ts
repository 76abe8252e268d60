import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { DomainError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import type { AppStore } from '../../foundation/store/appState';
import type { ShareCreateInput } from '../../share/records';
import { NoteDetailFailedError, NoteListFailedError } from '../errors';
import { LocalNoteIds } from '../LocalNoteIds';
import { noteActions, notePageSize, noteRecycleGroup } from '../noteSlice';
import type { NoteChanges, NoteEditorType, NoteGroup, NoteItem, NotePreview } from '../records';
import type { NoteApi } from './NoteApi';

interface NoteServiceNeeds {
  api: NoteApi;
  store: AppStore;
}

export const noteServiceToken = createServiceToken<NoteService>('NoteService');

/** The notes of the account. */
export class NoteService {
  private readonly ids = new LocalNoteIds();

  constructor(private readonly needs: NoteServiceNeeds) {}

  async loadNotes(): Promise<void> {
    const { api, store } = this.needs;
    const { selectedGroupId } = store.getState().note;
    store.dispatch(noteActions.reset());
    store.dispatch(noteActions.listStarted());
    try {
      const page =
        selectedGroupId === noteRecycleGroup.id
          ? await api.getRecycle(0, notePageSize)
          : await api.listNotes(0, notePageSize, selectedGroupId);
      store.dispatch(noteActions.listFulfilledFirst(page));
    } catch (error) {
      const failure = new NoteListFailedError(error);
      store.dispatch(noteActions.listRejected({ error: failure.message }));
      throw failure;
    }
  }

  async loadMore(): Promise<void> {
    return notBuilt();
  }

  async switchGroup(groupId: number): Promise<void> {
    this.needs.store.dispatch(noteActions.selectedGroupChanged(groupId));
    await this.loadNotes();
  }

  /** Also from another page, which then leads to the notes: they show it wherever in the list it stands. */
  selectNote(noteId: string): void {
    this.needs.store.dispatch(noteActions.noteSelected(noteId));
  }

  createNote(kind: NoteEditorType): NoteItem {
    const now = Date.now();
    const noteId = this.ids.make();
    const isMarkdown = kind === 'markdown';
    const note: NoteItem = {
      key: noteId,
      noteId,
      serverId: '',
      title: isMarkdown ? translate('无标题 Markdown') : translate('无标题笔记'),
      summary: '',
      editorType: kind,
      noteType: isMarkdown ? 6 : 2,
      thumbUrl: '',
      thumbUrlList: [],
      createdAt: now,
      updatedAt: now,
      starFlag: false,
      md5: '',
      groupId: 0,
      content: isMarkdown ? translate('# 无标题') : '<p>无标题</p>',
      contentFetched: true,
      dirty: false,
    };
    this.needs.store.dispatch(noteActions.noteAdded(note));
    return note;
  }

  /** What was typed, or a title that was given. It counts at once, and is saved soon. */
  updateNote(noteId: string, changes: NoteChanges): void {
    this.needs.store.dispatch(noteActions.noteUpdated({ noteId, changes: { ...changes, dirty: true } }));
  }

  /** Fetches the body; one that was read lately stays. */
  async loadNoteDetail(noteId: string): Promise<void> {
    const { api, store } = this.needs;
    try {
      const { content } = await api.getDetail(
        noteId,
        store.getState().note.selectedGroupId === noteRecycleGroup.id,
      );
      store.dispatch(noteActions.noteContentLoaded({ noteId, content }));
    } catch (error) {
      throw new NoteDetailFailedError(error);
    }
  }

  async loadNoteDetailForPreview(noteId: string): Promise<NotePreview> {
    const { content, editorType } = await this.needs.api.getDetail(noteId);
    return { content, editorType };
  }

  /** Now, not soon. */
  async saveNote(_noteId: string): Promise<void> {
    return notBuilt();
  }

  async deleteNote(_noteId: string): Promise<void> {
    return notBuilt();
  }

  async deleteNoteByServerId(_noteId: string): Promise<void> {
    return notBuilt();
  }

  async restoreNote(_noteId: string): Promise<void> {
    return notBuilt();
  }

  async permanentDeleteNote(_noteId: string): Promise<void> {
    return notBuilt();
  }

  async moveNoteToGroup(_noteId: string, _groupId: number): Promise<void> {
    return notBuilt();
  }

  async shareNote(_noteId: string): Promise<ShareCreateInput> {
    return notBuilt();
  }

  async loadGroups(): Promise<void> {
    const groups = await this.needs.api.getGroups();
    this.needs.store.dispatch(noteActions.groupsLoaded(groups));
  }

  async addGroup(_name: string): Promise<NoteGroup> {
    return notBuilt();
  }

  async renameGroup(_groupId: number, _name: string): Promise<void> {
    return notBuilt();
  }

  async deleteGroup(_groupId: number): Promise<void> {
    return notBuilt();
  }
}

function notBuilt(): never {
  throw new DomainError({
    code: 'app/not_built',
    message: translate('当前模块正在建设中，稍后会在同一工作台视觉体系下开放。'),
  });
}
