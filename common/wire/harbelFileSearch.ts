import { command, commandsOf } from './command';
import type { DirEntry, FileEntry } from './harbelOrdiskClient';

export const harbelFileSearch = commandsOf('harbelFileSearch', {
  /** Page by page, over all of the user's folders. */
  FileSearchbyKeyWord: command<SearchRequest, SearchAnswer>(247251),
});

export interface SearchRequest {
  key_word: string;
  /** The `server_context` of the page before; empty for the first one. */
  local_context: string;
  /** 0 files and folders, 10 notes. */
  type: 0 | 10;
  /** A type of files; 0 for all. */
  suffix: 0;
  count: number;
}

export interface SearchAnswer {
  search_result_list: SearchResult[];
  /** Of all pages. */
  total_number: number;
  finish_flag: boolean;
  server_context: string;
}

export interface SearchResult {
  /** 1 a file, 2 a folder, 3 a note. Each has its own item. */
  type: number;
  file_item?: FileEntry;
  dir_item?: DirEntry;
  note_item?: NoteResult;
  search_high_light_info: {
    key_word_high_light: string[];
    /** Of a note. */
    summary?: string;
  };
}

export interface NoteResult {
  note_basic_info?: { note_id?: string; note_title?: string; note_mtime?: number; note_summary?: string };
  note_id?: string;
  note_title?: string;
  title?: string;
  modify_time?: number;
  abstract?: string;
}
