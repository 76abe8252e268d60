export type NoteEditorType = 'markdown' | 'richtext';

export interface NoteItem {
  /** Tells notes apart for as long as the page lives, also when the first save gives a note the server's id. */
  key: string;
  /** The server's id, or a local one until the first save. */
  noteId: string;
  title: string;
  summary: string;
  editorType: NoteEditorType;
  noteType: number;
  thumbUrl: string;
  thumbUrlList: string[];
  createdAt: number;
  updatedAt: number;
  starFlag: boolean;
  md5: string;
  groupId: number;
  /** HTML or markdown; empty until fetched. */
  content: string;
  contentFetched: boolean;
  /** Holds changes that aren't saved yet. */
  dirty: boolean;
  /** Empty until the first save. */
  serverId: string;
  /** When a deleted note goes for good. */
  clearTime?: number;
}

export interface NoteGroup {
  groupId: number;
  groupName: string;
  noteCount: number;
  /** The user may rename and delete it. */
  enableUserOper: boolean;
  ctime: number;
  mtime: number;
}

/** What an editor or a new title changes. */
export type NoteChanges = { content: string } | { title: string };

export interface NotePreview {
  content: string;
  editorType: NoteEditorType;
}
