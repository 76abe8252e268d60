import { expect, test, vi } from 'vitest';
import { albumActions } from '../album/albumSlice';
import type { AlbumGroup } from '../album/records';
import { diskRecycleActions } from '../drive/diskRecycleSlice';
import { diskActions } from '../drive/diskSlice';
import type { RecycleItem } from '../drive/records';
import { feedActions } from '../feed/feedSlice';
import { libraryActions } from '../files/library/librarySlice';
import { authActions } from '../foundation/account/authSlice';
import { noteActions } from '../note/noteSlice';
import type { NoteItem } from '../note/records';
import { transferActions } from '../transfer/transferSlice';
import { createAppStore } from './appStore';

const signIn = (uin: string) =>
  authActions.loginFulfilled({ uin, user: { uin, nickname: 'A', avatarUrl: '' }, loginType: 'tolvo' });

const snapshot = {
  dirKey: 'root',
  items: [],
  hasMore: false,
  total: 0,
  breadcrumb: [],
  sort: { field: 'modifyTime', order: 'desc' },
} as const;
const openFolder = (hasMore = false) =>
  diskActions.listFulfilled({ ...snapshot, items: [], breadcrumb: [], hasMore });

test('a sign-in is reported once the account shows, and only when there was none', () => {
  const report = { onSuccess: vi.fn(), onFail: vi.fn() };
  const store = createAppStore({ loginReport: report });
  report.onSuccess.mockImplementation(() => expect(store.getState().auth.uin).toBe('1'));
  for (const uin of ['', '1', '1']) store.dispatch(signIn(uin));
  expect(report.onSuccess).toHaveBeenCalledOnce();
  store.dispatch(authActions.loginRejected('no'));
  store.dispatch(authActions.loginRejected('no'));
  expect(report.onFail).toHaveBeenCalledTimes(2);
});

test('accounts do not see each other’s folders and transfers', () => {
  const store = createAppStore();
  const fresh = store.getState();
  const fill = () => {
    store.dispatch(openFolder());
    store.dispatch(transferActions.batchUploadExpected(3));
    store.dispatch(feedActions.restoreFromCache({ days: [], serverVersion: '9', finished: true }));
  };
  fill();
  store.dispatch(signIn('1'));
  expect(store.getState()).toMatchObject({ disk: fresh.disk, transfer: fresh.transfer });
  expect(store.getState().feed.serverVersion).toBe('9');
  fill();
  store.dispatch(authActions.webLogoutStarted());
  store.dispatch(authActions.loggedOut());
  expect(store.getState()).toEqual(fresh);
});

test('what an action does not touch stays the same object', () => {
  const store = createAppStore();
  const group = { groupId: 1, groupName: 'A', totalCount: 1, picCount: 1, videoCount: 0, topFlag: false };
  const groups: AlbumGroup[] = [1, 2].map(groupId => ({ ...group, groupId, coverUrl: 'old' }));
  store.dispatch(albumActions.setGroups(groups));
  const before = store.getState();

  store.dispatch(albumActions.patchGroups(groups.map(old => ({ ...old, coverUrl: 'new' }))));
  expect(store.getState()).toBe(before);

  store.dispatch(albumActions.patchGroups([groups[0]!, { ...groups[1]!, groupName: 'B' }]));
  const after = store.getState();
  expect(after.album.groups).not.toBe(before.album.groups);
  expect(after.album.groups[0]).toBe(before.album.groups[0]);
  expect(after.disk).toBe(before.disk);
});

test('a failed load drops half a listing and keeps a whole one', () => {
  const store = createAppStore();
  store.dispatch(openFolder(false));
  const failure = { message: 'no', reason: 'busy' };
  store.dispatch(diskActions.listRejected(failure));
  expect(store.getState().disk).toMatchObject({ status: 'rejected', current: snapshot, errorMessage: 'no' });
  store.dispatch(diskActions.snapshotPatched({ hasMore: true }));
  store.dispatch(diskActions.listRejected(failure));
  expect(store.getState().disk.current).toBeNull();
});

test('further pages add only what is new', () => {
  const store = createAppStore();
  const page = (...keys: string[]) => ({
    items: keys.map(key => ({ key }) as RecycleItem),
    nextOffset: keys.length,
    finished: false,
  });
  store.dispatch(diskRecycleActions.listFulfilledFirst(page('a', 'b')));
  store.dispatch(diskRecycleActions.listFulfilledMore(page('b', 'c', '', '')));
  store.dispatch(diskRecycleActions.itemsRemoved({ keys: ['a'] }));
  expect(store.getState().diskRecycle.items.map(item => item.key)).toEqual(['b', 'c', '', '']);
});

test('a category that nobody loaded yet pages in its own way', () => {
  const store = createAppStore();
  store.dispatch(libraryActions.listStarted({ viewKey: 'photo' }));
  store.dispatch(libraryActions.listRejected({ viewKey: 'doc:all', error: 'no' }));
  expect(store.getState().library.views).toMatchObject({
    photo: { cursor: { kind: 'offset', value: 0 }, loading: true },
    'doc:all': { cursor: { kind: 'serverVersion', value: '' }, loading: false, error: 'no' },
  });
});

test('a note counts from its first save on, once, and keeps its place in the choice', () => {
  const store = createAppStore();
  store.dispatch(noteActions.noteAdded({ key: 'local', noteId: 'local', serverId: '' } as NoteItem));
  store.dispatch(noteActions.noteSelected('local'));
  for (const serverId of ['n1', 'n1', 'n2']) {
    store.dispatch(noteActions.noteIdentified({ key: 'local', serverId }));
    expect(store.getState().note).toMatchObject({
      notes: [{ key: 'local', noteId: serverId, serverId }],
      selectedNoteId: serverId,
      totalCount: 1,
      allNotesTotal: 1,
    });
  }
});

test('another group of notes begins without a list, and the choice goes with the old one', () => {
  const store = createAppStore();
  const page = {
    items: [{ key: 'a', noteId: 'a' } as NoteItem],
    nextOffset: 1,
    totalCount: 3,
    finished: true,
  };
  store.dispatch(noteActions.listFulfilledFirst(page));
  store.dispatch(noteActions.noteSelected('a'));
  store.dispatch(noteActions.selectedGroupChanged(5));
  const expected = { notes: [], selectedNoteId: null, initialized: false, totalCount: 0, allNotesTotal: 3 };
  expect(store.getState().note).toMatchObject(expected);
});
