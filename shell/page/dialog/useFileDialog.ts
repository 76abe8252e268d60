import { useMemo, useState } from 'react';
import type { DialogQuestion, DialogReply, FileTask, FolderListing } from '../../dialogMessages';
import type { FileFilter } from '../../types';
import type { Host } from './Host';

type Entry = FolderListing['entries'][number];

/** What the user sees and does in a dialog that opens or saves files. */
export function useFileDialog(task: FileTask, host: Host) {
  const { kind, filters, language } = task;
  const [folder, setFolder] = useState(task.folder);
  const [selected, setSelected] = useState<readonly string[]>([]);
  const [name, setName] = useState(task.name);
  const [filter, setFilter] = useState(filters[0]);
  const [isNamingFolder, setNamingFolder] = useState(false);
  const [notice, setNotice] = useState<Exclude<DialogReply, { kind: 'folder' }>>();

  const entries = useMemo(() => {
    const { compare } = new Intl.Collator(language, { numeric: true });
    return folder.entries
      .filter(entry => entry.isFolder || (task.files && fits(entry.name, filter)))
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name));
  }, [folder, filter, language, task]);

  async function ask(question: DialogQuestion): Promise<void> {
    setNotice(undefined);
    const reply = await host.ask(question);
    if (reply.kind !== 'folder') return setNotice(reply);
    setFolder(reply.folder);
    setSelected([]);
    setNamingFolder(false);
  }

  const show = (path: string) => void ask({ kind: 'list', path });
  const choose = (names: readonly string[], replaces = false) =>
    void ask({ kind: 'choose', folder: folder.path, names: [...names], replaces });

  function finish() {
    if (kind === 'save') return choose([name.trim()]);
    const chosen = entries.filter(entry => selected.includes(entry.name));
    const [only] = chosen;
    if (!task.folders && chosen.length === 1 && only?.isFolder) return open(only);
    const wanted = chosen.filter(entry => task.folders || !entry.isFolder);
    if (wanted.length || task.folders) choose(wanted.map(entry => entry.name));
  }

  /** As a double click and Enter do. */
  function open(entry: Entry) {
    if (selected.length > 1) finish();
    else if (entry.isFolder) show(`${folder.path.replace(/\/$/, '')}/${entry.name}`);
    else choose([entry.name]);
  }

  function select(names: readonly string[]): void {
    setSelected(names);
    const file = entries.find(entry => entry.name === names[0] && !entry.isFolder);
    if (kind === 'save' && file) setName(file.name);
  }

  return {
    folder,
    entries,
    selected,
    name,
    filter,
    isNamingFolder,
    notice,
    canFinish: kind === 'save' ? name.trim() !== '' : selected.length > 0 || task.folders,
    setName,
    setFilter,
    setNamingFolder,
    dismissNotice: () => setNotice(undefined),
    show,
    select,
    open,
    finish,
    replace: () => choose([name.trim()], true),
    createFolder: (folderName: string) =>
      void ask({ kind: 'create', folder: folder.path, name: folderName.trim() }),
  };
}

function fits(name: string, filter: FileFilter | undefined): boolean {
  if (!filter || filter.extensions.includes('*')) return true;
  return filter.extensions.some(extension => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`));
}
