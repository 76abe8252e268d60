export interface DownloadPathPrompt {
  /** Of the first item, or the only one. */
  fileName: string;
  fileExt?: string;
  isDir?: boolean;
  fileCount: number;
  defaultPath: string;
}

export interface DownloadPathChoice {
  savePath: string;
  setAsDefault: boolean;
}

type Handler = (prompt: DownloadPathPrompt) => Promise<DownloadPathChoice | null>;

/** The one who asks, as long as it is on screen. */
let handler: Handler | undefined;

/** Replaces any earlier one. */
export function registerDownloadPathPrompt(next: Handler): () => void {
  handler = next;
  return () => {
    if (handler === next) handler = undefined;
  };
}

/** Asks the user where a download shall go. Null when it shall not. */
export const requestDownloadSavePath: Handler = async prompt => (await handler?.(prompt)) ?? null;
