import { useEffect, useEffectEvent, useState } from 'react';
import { validateFileName } from '../drive/validateFileName';
import { translate } from '../foundation/i18n/i18n';
import type { PickerFolder } from './treeRows';

export interface FolderSource {
  /** Can tell folders that are known before it answers. Nothing means that there are none. */
  loadSubDirs: (
    key: string,
    onKnown: (folders: readonly PickerFolder[]) => void,
  ) => Promise<readonly PickerFolder[] | undefined>;
  createFolder: (parentKey: string, name: string, grandParentKey: string) => Promise<unknown>;
}

export interface SelectedFolder {
  key: string;
  name: string;
  parentKey: string;
}

interface NewFolder {
  parent: SelectedFolder;
  name: string;
  error?: string;
  isCreating?: boolean;
}

const withKey = (keys: ReadonlySet<string>, key: string) => new Set(keys).add(key);
const withoutKey = (keys: ReadonlySet<string>, key: string) =>
  new Set([...keys].filter(other => other !== key));

/** The folders that the picker knows, which one is chosen, and the new one while it is being named. */
export function useFolderTree(root: PickerFolder, { loadSubDirs, createFolder }: FolderSource) {
  const [children, setChildren] = useState<ReadonlyMap<string, readonly PickerFolder[]>>(new Map());
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set(root.key && [root.key]));
  const [loading, setLoading] = useState<ReadonlySet<string>>(expanded);
  const [selected, setSelected] = useState<SelectedFolder>({ ...root, parentKey: '' });
  const [newFolder, setNewFolder] = useState<NewFolder>();

  const load = async (key: string) => {
    const show = (folders: readonly PickerFolder[]) => {
      setChildren(old => new Map(old).set(key, folders));
      setLoading(keys => withoutKey(keys, key));
    };
    const folders = (await loadSubDirs(key, show)) ?? [];
    show(folders);
    return folders;
  };
  /** Each time anew: others may have made folders there since. */
  const lookInto = async (key: string) => {
    if (!children.has(key)) setLoading(keys => withKey(keys, key));
    await load(key).catch(() => setLoading(keys => withoutKey(keys, key)));
  };
  const start = useEffectEvent(() => {
    if (root.key) void lookInto(root.key);
  });
  useEffect(() => start(), []);

  const toggle = (key: string) => {
    setExpanded(keys => (keys.has(key) ? withoutKey(keys, key) : withKey(keys, key)));
    if (!expanded.has(key)) void lookInto(key);
  };

  const startNewFolder = () => {
    setExpanded(keys => withKey(keys, selected.key));
    void lookInto(selected.key);
    setNewFolder({ parent: selected, name: translate('新建文件夹') });
  };
  const errorOf = (parentKey: string, name: string) =>
    children.get(parentKey)?.some(folder => folder.name === name.trim())
      ? translate('该目录下已存在同名文件夹')
      : undefined;
  const nameNewFolder = (name: string) =>
    setNewFolder(folder => folder && { ...folder, name, error: errorOf(folder.parent.key, name) });
  const closeNewFolder = () => setNewFolder(undefined);

  const confirmNewFolder = async () => {
    if (!newFolder || newFolder.isCreating) return;
    const { parent } = newFolder;
    const name = newFolder.name.trim();
    if (!name) return closeNewFolder();
    const error = errorOf(parent.key, name) ?? validateFileName(name);
    if (error) return setNewFolder({ ...newFolder, error });
    setNewFolder({ ...newFolder, error: undefined, isCreating: true });
    const isMade = await createFolder(parent.key, name, parent.parentKey).then(
      () => true,
      () => false,
    );
    const folders = await load(parent.key).catch(() => undefined);
    // After a failure, too: only the answer may have got lost.
    if (folders && (isMade || folders.some(folder => folder.name === name))) closeNewFolder();
    else setNewFolder({ ...newFolder, error: translate('创建失败，请重试') });
  };

  return {
    tree: { root, children, expanded, newFolderIn: newFolder?.parent.key },
    loading,
    selected,
    select: setSelected,
    toggle,
    newFolder,
    startNewFolder,
    nameNewFolder,
    confirmNewFolder,
    closeNewFolder,
  };
}
