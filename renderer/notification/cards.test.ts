import { expect, test } from 'vitest';
import { defaultNotification } from '../../common/settings';
import { noteIndependentPassword } from '../foundation/account/accountMemory';
import type { UserInfo } from '../foundation/account/records';
import { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { userActions } from '../foundation/account/userSlice';
import { createPageStorage } from '../foundation/platform/pageStorage';
import { createAppStore } from '../mainPage/appStore';
import { iconOf } from './iconOf';
import { NotificationService } from './NotificationService';
import { titleOfFiles } from './titleOfFiles';

const multiple = { fileKind: { type: 'multi-doc' } };

test.each([
  { card: { icon: 'data:x', count: 3, fileName: 'a.txt' }, icon: { picture: 'data:x' } },
  { card: { count: 3, fileName: 'a.txt' }, icon: multiple },
  { card: { count: 1, fileName: '报告.v2.PDF' }, icon: { fileKind: { ext: 'pdf' } } },
  { card: { fileName: '.bashrc' }, icon: { fileKind: {} } },
  { card: { fileName: 'v1.2', isFolder: true }, icon: { fileKind: { type: 'folder' } } },
  { card: {}, icon: {} },
])('the icon of $card is $icon', ({ card, icon }) => expect(iconOf(card)).toEqual(icon));

test.each([
  ['a.txt', 1, 'a.txt'],
  ['a.txt', 2, 'a.txt 等 2 个文件'],
  ['', 2, '共 2 个文件'],
])('the title of "%s" and %i files is "%s"', (fileName, count, title) =>
  expect(titleOfFiles(fileName, count)).toBe(title),
);

/** In a page where somebody has signed in. */
function openPage(settings = defaultNotification) {
  const shown: string[] = [];
  const store = createAppStore();
  const userScopedStorage = new UserScopedStorage(createPageStorage());
  const service = new NotificationService({
    platform: {
      ipc: { invoke: async () => settings },
      notification: {
        show: async ({ title }: { title: string }) => shown.push(title),
        onNotificationEvent() {},
      },
    } as never,
    store,
    userScopedStorage,
    navigateToDir() {},
  });
  return { shown, store, userScopedStorage, service };
}

test.each([
  { wanted: 'all', enabled: true, items: {}, told: ['up', 'down'] },
  { wanted: 'no uploads', enabled: true, items: { upload: false }, told: ['down'] },
  { wanted: 'none', enabled: false, items: {}, told: [] },
])('people who want $wanted are told of $told after the password', async ({ enabled, items, told }) => {
  const settings = { enabled, items: { ...defaultNotification.items, ...items } };
  const { shown, store, service } = openPage(settings);
  store.dispatch(userActions.userFulfilled({ isPwdOpen: true } as UserInfo));
  const cards = [service.notifyUploadCompleted('up'), service.notifyDownloadCompleted('down')];
  await new Promise(setImmediate);
  expect(shown).toEqual([]);
  store.dispatch(userActions.secondaryPwdPassed());
  await Promise.all(cards);
  expect(shown).toEqual(told);
});

test.each([
  { hadPassword: false, told: ['up'] },
  { hadPassword: true, told: [] },
])(
  'while the service cannot tell of the account, the cards are $told (known to have a password: $hadPassword)',
  async ({ hadPassword, told }) => {
    const { shown, store, userScopedStorage, service } = openPage();
    if (hadPassword) noteIndependentPassword(userScopedStorage);
    store.dispatch(userActions.userRejected(''));
    void service.notifyUploadCompleted('up');
    await new Promise(setImmediate);
    expect(shown).toEqual(told);
  },
);
