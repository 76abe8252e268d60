import { expect, test } from 'vitest';
import { defaultNotification } from '../../common/settings';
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

test.each([
  { wanted: 'all', enabled: true, items: {}, told: ['up', 'down'] },
  { wanted: 'no uploads', enabled: true, items: { upload: false }, told: ['down'] },
  { wanted: 'none', enabled: false, items: {}, told: [] },
])('people who want $wanted are told of $told', async ({ enabled, items, told }) => {
  const settings = { enabled, items: { ...defaultNotification.items, ...items } };
  const shown: string[] = [];
  const service = new NotificationService({
    platform: {
      ipc: { invoke: async () => settings },
      notification: {
        show: async ({ title }: { title: string }) => shown.push(title),
        onNotificationEvent() {},
      },
    } as never,
    navigateToDir() {},
  });
  await service.notifyUploadCompleted('up');
  await service.notifyDownloadCompleted('down');
  expect(shown).toEqual(told);
});
