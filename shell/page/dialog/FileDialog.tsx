import {
  ArrowUp,
  Bookmark,
  Download,
  FileText,
  FolderPlus,
  HardDrive,
  House,
  Image,
  type LucideIcon,
  Monitor,
  Usb,
} from 'lucide-react';
import type { FileTask, Place, PlaceName } from '../../dialogMessages';
import { Button } from './Button';
import { FileList } from './FileList';
import { focusName } from './focusFirst';
import type { Host } from './Host';
import { NewFolder } from './NewFolder';
import { PathBar } from './PathBar';
import { ReplaceQuestion } from './ReplaceQuestion';
import type { Texts } from './texts';
import { useFileDialog } from './useFileDialog';

const placeIcons: Record<PlaceName, LucideIcon> = {
  home: House,
  desktop: Monitor,
  documents: FileText,
  downloads: Download,
  pictures: Image,
  computer: HardDrive,
};

const lookOf = (place: Place, texts: Texts): [LucideIcon, string] =>
  'name' in place
    ? [placeIcons[place.name], texts.places[place.name]]
    : [place.kind === 'stick' ? Usb : Bookmark, place.label];

interface FileDialogProps {
  task: FileTask;
  texts: Texts;
  host: Host;
}

export function FileDialog({ task, texts, host }: FileDialogProps) {
  const { kind, filters, places } = task;
  const dialog = useFileDialog(task, host);
  const { folder, notice } = dialog;
  const isSaving = kind === 'save';
  const parent = folder.path.replace(/\/[^/]*$/, '') || '/';
  return (
    <form
      className="files"
      onSubmit={event => {
        event.preventDefault();
        if (dialog.canFinish) dialog.finish();
      }}
    >
      <header className="files__head">
        <Button look="plain" aria-label={texts.parentFolder} onClick={() => dialog.show(parent)}>
          <ArrowUp size={16} aria-hidden />
        </Button>
        <PathBar path={folder.path} show={dialog.show} />
        {(isSaving || kind === 'folderToSaveIn') && (
          <Button look="plain" onClick={() => dialog.setNamingFolder(true)}>
            <FolderPlus size={16} aria-hidden />
            {texts.newFolder}
          </Button>
        )}
      </header>

      <nav className="files__places">
        {places.map(place => {
          const { path } = place;
          const [Icon, name] = lookOf(place, texts);
          return (
            <button
              key={path}
              type="button"
              className="place"
              aria-current={path === folder.path || undefined}
              onClick={() => dialog.enter(path)}
            >
              <Icon size={16} aria-hidden />
              <span className="place__name">{name}</span>
            </button>
          );
        })}
      </nav>

      <section className="files__sheet">
        {dialog.isNamingFolder && (
          <NewFolder texts={texts} create={dialog.createFolder} close={() => dialog.setNamingFolder(false)} />
        )}
        {!dialog.entries.length && (
          <p className="files__empty">{dialog.wantsFolders ? texts.hasNoFolders : texts.folderIsEmpty}</p>
        )}
        <FileList
          key={folder.path}
          label={folder.path}
          entries={dialog.entries}
          selected={dialog.selected}
          multiple={kind === 'files' || kind === 'foldersToUpload'}
          takesFocus={!isSaving || folder !== task.folder}
          select={dialog.select}
          open={dialog.open}
        />
      </section>

      <footer className="files__foot">
        {isSaving && (
          <label className="field">
            {texts.fileName}
            <input
              className="field__box"
              value={dialog.name}
              ref={focusName}
              onChange={event => dialog.setName(event.target.value)}
            />
          </label>
        )}
        {notice?.kind === 'failed' && (
          <p className="files__failure" role="alert">
            {texts.failures[notice.reason]}
          </p>
        )}
        <div className="actions">
          {filters.length > 1 && (
            <select
              className="field__box files__filter"
              aria-label={texts.fileType}
              value={filters.indexOf(dialog.filter!)}
              onChange={event => dialog.setFilter(filters[Number(event.target.value)])}
            >
              {filters.map(({ name }, index) => (
                <option key={name} value={index}>
                  {name}
                </option>
              ))}
            </select>
          )}
          <Button onClick={() => void host.ask({ kind: 'cancel' })}>{texts.cancel}</Button>
          <Button look="main" type="submit" disabled={!dialog.canFinish}>
            <span className="button__text">{finishText(kind, dialog.toUpload, texts)}</span>
          </Button>
        </div>
      </footer>

      {notice?.kind === 'exists' && (
        <ReplaceQuestion
          name={notice.name}
          texts={texts}
          replace={dialog.replace}
          close={dialog.dismissNotice}
        />
      )}
    </form>
  );
}

function finishText(kind: FileTask['kind'], toUpload: readonly string[], texts: Texts): string {
  if (kind === 'save') return texts.save;
  if (kind === 'folderToSaveIn') return texts.choose;
  if (kind !== 'foldersToUpload') return texts.open;
  const [first] = toUpload;
  if (!first) return texts.upload;
  return toUpload.length > 1 ? texts.uploadSeveral(toUpload.length) : texts.uploadOne(first);
}
