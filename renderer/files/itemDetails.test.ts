import { expect, test } from 'vitest';
import type { DiskItem } from '../../common/diskItem';
import { detailsOf } from './itemDetails';

const item = (more: Partial<DiskItem>): DiskItem => ({
  key: more.name ?? '',
  parentKey: '',
  name: '',
  isDir: false,
  size: 0,
  modifyTime: 0,
  ...more,
});
const folder = item({ name: '旅行', isDir: true });
const picture = item({ name: 'a.png', fileType: 'png', size: 1536 });

test.each([
  { items: [folder], summary: undefined, type: '文件夹', size: '-' },
  { items: [picture], summary: undefined, type: 'png', size: '1.5 KB' },
  { items: [item({ size: 1023 })], summary: undefined, type: '未知', size: '1023 B' },
  { items: [folder, picture], summary: '1个文件，1个文件夹', type: '多种类型', size: '1.5 KB' },
  { items: [picture, picture], summary: '2个文件，0个文件夹', type: 'png', size: '3.0 KB' },
  { items: [item({ size: 3 * 1024 ** 3 })], summary: undefined, type: '未知', size: '3.00 GB' },
])('$type of $size', ({ items, summary, type, size }) => {
  const details = detailsOf(items, { label: '所在目录', value: '我的文件' });
  const shown = (label: string) =>
    details.rows.find(row => row.label.replaceAll('\u00A0', '') === label)?.value;
  expect(details.summary).toBe(summary);
  expect([shown('类型'), shown('大小'), shown('所在目录')]).toEqual([type, size, '我的文件']);
  expect(shown('文件名')).toBe(items.length === 1 ? items[0]!.name : undefined);
});
