import { translate } from '../../foundation/i18n/i18n';
import { fileKindOfItem, fileKinds, type KindSource } from './fileKinds';

export const typeTabs = ['all', 'doc', 'image', 'video', 'music', 'note', 'other'] as const;
export type TypeTab = (typeof typeTabs)[number];

export const docSubTabs = ['all', 'word', 'excel', 'ppt', 'pdf', 'valdrenDoc', 'valdrenSheet'] as const;
export type DocSubTab = (typeof docSubTabs)[number];

/** What a folder shows under a tab, which the sub-tabs of "doc" narrow further. Folders stand under "all" only. */
export function typeTabFilter(tab: TypeTab, docSubTab: DocSubTab): (item: KindSource) => boolean {
  if (tab === 'all') return () => true;
  if (tab !== 'doc') return item => fileKinds[fileKindOfItem(item)].tab === tab;
  return item => {
    const { docTab } = fileKinds[fileKindOfItem(item)];
    return docSubTab === 'all' ? docTab !== undefined : docTab === docSubTab;
  };
}

export const listTypeTabs = (): { key: TypeTab; label: string }[] => [
  { key: 'all', label: translate('全部') },
  { key: 'doc', label: translate('文档') },
  { key: 'image', label: translate('图片') },
  { key: 'video', label: translate('视频') },
  { key: 'music', label: translate('音乐') },
];

export const docSubTabItems = (): { key: DocSubTab; label: string }[] => [
  { key: 'all', label: translate('全部文档') },
  { key: 'word', label: 'DOC' },
  { key: 'excel', label: 'XLS' },
  { key: 'ppt', label: 'PPT' },
  { key: 'pdf', label: 'PDF' },
  { key: 'valdrenDoc', label: translate('在线文档') },
  { key: 'valdrenSheet', label: translate('在线表格') },
];

export type LibraryViewKey = `doc:${DocSubTab}` | 'pic' | 'video' | 'music';

/** The category view that a tab shows in place of the folder's own files. */
export function libraryViewKeyOf(tab: TypeTab, docSubTab: DocSubTab): LibraryViewKey | undefined {
  if (tab === 'music') return tab;
  const isOnline = docSubTab === 'valdrenDoc' || docSubTab === 'valdrenSheet';
  return tab === 'doc' && isOnline ? `doc:${docSubTab}` : undefined;
}
