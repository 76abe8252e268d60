export interface NoteItem {
  /** The server's id, or a local one until the first save. */
  noteId: string;
  title: string;
  summary: string;
  editorType: 'markdown' | 'richtext';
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
