import { useMemo, useState } from 'react';
import type { DialogQuestion, DialogReply, FileTask, FolderListing } from '../../dialogMessages';
import type { FileFilter } from '../../types';
import type { Host } from './Host';

type Entry = FolderListing['entries'][number];

/** What the user sees and does in a dialog that opens or saves files. */
export function useFileDialog(task: FileTask, host: Host) {
  const { kind, filters, language } = task;
  const wantsFolders = kind === 'foldersToUpload' || kind === 'folderToSaveIn';
  const [folder, setFolder] = useState(task.folder);
  /** Not merely where the dialog began, or a step back up. */
  const [isEntered, setEntered] = useState(false);
  const [selected, setSelected] = useState<readonly string[]>([]);
  const [name, setName] = useState(task.name);
  const [filter, setFilter] = useState(filters[0]);
  const [isNamingFolder, setNamingFolder] = useState(false);
  const [notice, setNotice] = useState<Exclude<DialogReply, { kind: 'folder' }>>();

  const entries = useMemo(() => {
    const { compare } = new Intl.Collator(language, { numeric: true });
    return folder.entries
      .filter(entry => entry.isFolder || (!wantsFolders && fits(entry.name, filter)))
      .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || compare(a.name, b.name));
  }, [folder, filter, language, wantsFolders]);

  /** What an upload takes: a whole folder never goes up because nothing was selected. */
  const toUpload =
    selected.length || !isEntered ? selected : folder.path.split('/').slice(-1).filter(Boolean);

  async function ask(question: DialogQuestion, enters = false): Promise<void> {
    setNotice(undefined);
    const reply = await host.ask(question);
    if (reply.kind !== 'folder') return setNotice(reply);
    setFolder(reply.folder);
    setEntered(enters);
    setSelected([]);
    setNamingFolder(false);
  }

  const show = (path: string) => void ask({ kind: 'list', path });
  const enter = (path: string) => void ask({ kind: 'list', path }, true);
  const choose = (names: readonly string[], replaces = false) =>
    void ask({ kind: 'choose', folder: folder.path, names: [...names], replaces });

  function finish() {
    if (kind === 'save') return choose([name.trim()]);
    const chosen = entries.filter(entry => selected.includes(entry.name));
    const [only] = chosen;
    if (!wantsFolders && chosen.length === 1 && only?.isFolder) return open(only);
    const wanted = chosen.filter(entry => wantsFolders || !entry.isFolder);
    if (wanted.length || wantsFolders) choose(wanted.map(entry => entry.name));
  }

  /** As a double click and Enter do. */
  function open(entry: Entry) {
    if (selected.length > 1) finish();
    else if (entry.isFolder) enter(`${folder.path.replace(/\/$/, '')}/${entry.name}`);
    else choose([entry.name]);
  }

  function select(names: readonly string[]): void {
    setSelected(names);
    const file = entries.find(entry => entry.name === names[0] && !entry.isFolder);
    if (kind === 'save' && file) setName(file.name);
  }

  function canFinish(): boolean {
    if (kind === 'save') return name.trim() !== '';
    if (kind === 'foldersToUpload') return toUpload.length > 0;
    return kind === 'folderToSaveIn' || selected.length > 0;
  }

  return {
    wantsFolders,
    folder,
    entries,
    selected,
    name,
    filter,
    isNamingFolder,
    notice,
    toUpload,
    canFinish: canFinish(),
    setName,
    setFilter,
    setNamingFolder,
    dismissNotice: () => setNotice(undefined),
    show,
    enter,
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
