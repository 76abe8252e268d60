import { type FileKind, fileKindOfItem, type KindSource } from '../kinds/fileKinds';

type ItemCategory = 'folder' | 'photo' | 'video' | 'music' | 'document' | 'other';

const categories: Partial<Record<FileKind, ItemCategory>> = {
  image: 'photo',
  video: 'video',
  audio: 'music',
  music: 'music',
  document: 'document',
  pdf: 'document',
  spreadsheet: 'document',
  presentation: 'document',
  code: 'document',
  html: 'document',
  txt: 'document',
  markdown: 'document',
  ofd: 'document',
};

/** What usage reports call a selection: by its first file, unless there is a folder in it. */
export function itemCategoryOf(items: readonly KindSource[]): ItemCategory {
  if (items.some(({ isDir }) => isDir)) return 'folder';
  const [first] = items;
  return (first && categories[fileKindOfItem(first)]) ?? 'other';
}
