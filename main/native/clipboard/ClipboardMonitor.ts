export interface ClipboardFiles {
  /** Empty when the clipboard holds no files. */
  filePaths: string[];
  cut: boolean;
}

/** Files that are fetched when a file manager asks for them, since somebody pastes. */
export interface OfferedFiles {
  isCut: boolean;
  /** Answers where they lie; nothing when they can't be had. */
  fetch(): Promise<string[]>;
}

/** What a system's clipboard module offers. */
export interface ClipboardMonitor {
  /** Where the first answers take a moment. */
  readonly ready?: Promise<void>;
  /** Puts the file at that path on the clipboard as a copied file. */
  copy(filePath: string): void;
  /** In place of `copy`, on systems whose file managers wait for what they paste. */
  offer?(files: OfferedFiles): void;
  getClipboardFiles(): ClipboardFiles;
  /** Calls with the path of each pasted copy of a file that `copy` has placed. */
  registerPasteReceiver(receive: (newPath: string) => void): void;
  clipboardChanged(listener: () => void): void;
  clearClipboard(): void;
}

/** An empty clipboard, for systems without a module. */
export const noopModule: ClipboardMonitor = {
  copy() {},
  getClipboardFiles: () => ({ filePaths: [], cut: false }),
  registerPasteReceiver() {},
  clipboardChanged() {},
  clearClipboard() {},
};
