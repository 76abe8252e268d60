import { ApiError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { withReason } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import { NoteGroupFailedError } from '../errors';
import { noteActions } from '../noteSlice';
import type { NoteGroup } from '../records';
import type { NoteApi } from './NoteApi';
import type { NoteLists } from './NoteLists';

interface NoteGroupsNeeds {
  api: Pick<NoteApi, 'getGroups' | 'addGroup' | 'modifyGroup' | 'deleteGroup'>;
  store: AppStore;
  lists: NoteLists;
}

/** The groups of the account's notes, with how many notes each has. */
export class NoteGroups {
  private loads = 0;

  constructor(private readonly needs: NoteGroupsNeeds) {}

  async load(): Promise<void> {
    const { api, store, lists } = this.needs;
    const turn = ++this.loads;
    const groups = await orFail(api.getGroups());
    if (turn !== this.loads) return;
    const { selectedGroupId } = store.getState().note;
    store.dispatch(noteActions.groupsLoaded(groups));
    if (store.getState().note.selectedGroupId !== selectedGroupId) await lists.loadAnew();
  }

  /** After something that has changed their counts. */
  readonly recount = (): void => void this.load().catch(() => {});

  async add(name: string): Promise<NoteGroup> {
    const { api, store } = this.needs;
    const before = new Set(this.groups.map(({ groupId }) => groupId));
    const group = await this.change(api.addGroup(name)).catch(async error => {
      // Whoever tried again after a lost answer would hear that the name is taken.
      if (error.cause instanceof ApiError) await this.load().catch(() => {});
      const made = this.groups.find(({ groupId, groupName }) => groupName === name && !before.has(groupId));
      if (!made) throw error;
      return made;
    });
    store.dispatch(noteActions.groupAdded(group));
    return group;
  }

  async rename(groupId: number, name: string): Promise<void> {
    const { api, store } = this.needs;
    const old = this.groups.find(group => group.groupId === groupId);
    const given = await this.change(api.modifyGroup(groupId, name, old?.groupName ?? ''));
    store.dispatch(noteActions.groupRenamed({ groupId, groupName: given ?? name }));
  }

  /** Its notes belong to none from then on. */
  async remove(groupId: number): Promise<void> {
    const { api, store, lists } = this.needs;
    await this.change(api.deleteGroup(groupId));
    store.dispatch(noteActions.groupRemoved(groupId));
    this.recount();
    if (store.getState().note.selectedGroupId === groupId) await lists.switchGroup(0);
  }

  private get groups(): readonly NoteGroup[] {
    return this.needs.store.getState().note.groups;
  }

  /** A failed one may have been done all the same, and only the answer got lost. */
  private async change<Answer>(asked: Promise<Answer>): Promise<Answer> {
    try {
      return await orFail(asked);
    } catch (error) {
      this.recount();
      throw error;
    }
  }
}

async function orFail<Answer>(asked: Promise<Answer>): Promise<Answer> {
  try {
    return await asked;
  } catch (cause) {
    throw new NoteGroupFailedError(cause, withReason(translate('分组操作失败'), cause));
  }
}
