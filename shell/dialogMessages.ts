import type { FileFilter, MessageOptions, OpenOptions } from './types';

export type DialogLanguage = 'zh-CN' | 'en-US';

export interface FolderListing {
  path: string;
  entries: { name: string; isFolder: boolean }[];
}

/** What a dialog's page is asked to show. */
export type DialogTask = { kind: 'message'; language: DialogLanguage; options: MessageOptions } | FileTask;

export interface FileTask {
  kind: OpenOptions['wanted'] | 'save';
  language: DialogLanguage;
  /** In place of the usual one. */
  title?: string;
  filters: FileFilter[];
  /** The suggested name of a file to save. */
  name: string;
  /** Folders that are one click away. */
  places: Place[];
  folder: FolderListing;
}

/** The person's own have a name of their own. */
export type Place = { path: string } & ({ name: PlaceName } | { kind: 'bookmark' | 'stick'; label: string });

export type PlaceName = 'home' | 'desktop' | 'documents' | 'downloads' | 'pictures' | 'computer';

/** What the page then wants of the host, one at a time. */
export type DialogQuestion =
  | { kind: 'press'; button: number }
  | { kind: 'cancel' }
  | { kind: 'list'; path: string }
  | { kind: 'create'; folder: string; name: string }
  /** No names stand for the folder itself. */
  | { kind: 'choose'; folder: string; names: string[]; replaces: boolean };

export type DialogReply =
  | { kind: 'folder'; folder: FolderListing }
  | { kind: 'exists'; name: string }
  | { kind: 'failed'; reason: DialogFailure };

export type DialogFailure = 'missing' | 'denied' | 'exists' | 'other';
