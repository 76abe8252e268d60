import type { DiskItem } from '../../common/diskItem';

export type PickerFolder = Pick<DiskItem, 'key' | 'name' | 'subDirCount'>;

export interface FolderTree {
  root: PickerFolder;
  /** The sub-folders of the folders that were looked into. */
  children: ReadonlyMap<string, readonly PickerFolder[]>;
  expanded: ReadonlySet<string>;
  /** The folder in which a new one is being named. */
  newFolderIn?: string;
  /** Can't be chosen, nor can anything below them. */
  disabledKeys?: readonly string[];
  /** Can't be chosen, but what is below them can. */
  selfDisabledKeys?: readonly string[];
}

export interface FolderRow {
  type: 'folder';
  key: string;
  name: string;
  parentKey: string;
  depth: number;
  isDisabled: boolean;
  isExpanded: boolean;
  /** Nobody knows yet that it has no sub-folders. */
  canExpand: boolean;
}

export type TreeRow = FolderRow | { type: 'newFolder'; key: string; depth: number };

/** The tree as it is shown, from top to bottom. */
export function treeRows(tree: FolderTree): TreeRow[] {
  const { disabledKeys = [], selfDisabledKeys = [] } = tree;
  const rows: TreeRow[] = [];
  const add = (
    { key, name, subDirCount }: PickerFolder,
    parentKey: string,
    depth: number,
    isClosed: boolean,
  ) => {
    const areChildrenClosed = isClosed || disabledKeys.includes(key);
    const children = tree.children.get(key) ?? [];
    const hasNewFolder = tree.newFolderIn === key;
    const isExpanded = tree.expanded.has(key);
    rows.push({
      type: 'folder',
      key,
      name,
      parentKey,
      depth,
      isDisabled: areChildrenClosed || selfDisabledKeys.includes(key),
      isExpanded,
      canExpand: children.length > 0 || hasNewFolder || subDirCount !== 0,
    });
    if (!isExpanded) return;
    for (const child of children) add(child, key, depth + 1, areChildrenClosed);
    if (hasNewFolder) rows.push({ type: 'newFolder', key: 'newFolder', depth: depth + 1 });
  };
  add(tree.root, '', 0, false);
  return rows;
}
