import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import type { DiskItem } from '../../../common/diskItem';

export interface DirTarget {
  dirKey: string;
  dirName?: string;
}

/** What the files page reads from the navigation that led to it. */
export interface FilesNavState {
  /** The folder to show; else the one that was open last. */
  targetDirKey?: string;
  targetDirName?: string;
  /** An item of it whose name is to be edited. */
  triggerRenameKey?: string;
  /** An archive of it that is to be looked into. */
  targetArchive?: DiskItem;
  triggerCreateFolder?: true;
  triggerCreate?: OnlineDocumentKind | 'offline';
}

/** What the page of share groups reads: the way from a group to one of its folders. */
export interface GroupNavState {
  groupPath: { key: string; name: string }[];
}

export type OnlineDocumentKind = 'tdoc' | 'txls';

/** Leads to the files page, which shows an archive like a folder. */
export const archiveOpenState = (archive: DiskItem): FilesNavState => ({
  targetDirKey: archive.parentKey,
  targetArchive: archive,
});

const listeners = new Set<(target: DirTarget) => void>();

/** Shows a cloud folder in the files page, from code that stands outside the router. */
export function openDir(target: DirTarget): void {
  for (const listener of listeners) listener(target);
}

export function NavigationBusListener() {
  const navigate = useNavigate();
  useEffect(() => {
    const show = ({ dirKey, dirName }: DirTarget) => {
      const state: FilesNavState = { targetDirKey: dirKey, targetDirName: dirName };
      void navigate('/files/all', { state });
    };
    listeners.add(show);
    return () => void listeners.delete(show);
  }, [navigate]);
  return null;
}
