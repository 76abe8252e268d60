export interface PickFilesOptions {
  openDirectory?: boolean;
  multiple?: boolean;
  imageOnly?: boolean;
  /** Where the dialog begins; without it, where the last one has ended. */
  defaultPath?: string;
}

export interface PickedFiles {
  canceled: boolean;
  filePaths: string[];
}

/** An entry of a local folder. */
export interface LocalEntry {
  name: string;
  path: string;
  size: number;
  isDirectory: boolean;
  /** Milliseconds since 1970. */
  modifiedTime: number;
}

export interface SaveDialogOptions {
  title?: string;
  /** A file name, or a whole path. */
  defaultPath?: string;
  filters?: { name: string; extensions: string[] }[];
}

export interface SaveDialogResult {
  canceled: boolean;
  /** Empty when cancelled. */
  filePath: string;
}
