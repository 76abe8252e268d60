import type { DiskItem } from '../../../common/diskItem';
import { type FileKind, fileKindOfItem } from './fileKinds';

const kindsOf = {
  photo: ['image'],
  video: ['video'],
  music: ['audio', 'music'],
  document: ['document', 'pdf', 'spreadsheet', 'presentation', 'code', 'html', 'txt', 'markdown', 'ofd'],
} satisfies Record<string, FileKind[]>;

/** What statistics call these files. The first one speaks for all. */
export function itemCategoryOf(items: readonly DiskItem[]): string {
  if (!items.length) return 'other';
  if (items.some(({ isDir }) => isDir)) return 'folder';
  const kind = fileKindOfItem(items[0]!);
  return Object.entries(kindsOf).find(([, kinds]) => (kinds as FileKind[]).includes(kind))?.[0] ?? 'other';
}
