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
let last: Promise<unknown> = Promise.resolve();

/** Replaces any earlier one. */
export function registerDownloadPathPrompt(next: Handler): () => void {
  handler = next;
  return () => {
    if (handler === next) handler = undefined;
  };
}

/** Asks the user where a download shall go, once the question before has its answer. Null when it shall not. */
export const requestDownloadSavePath: Handler = prompt => {
  const choice = last.then(async () => (await handler?.(prompt)) ?? null);
  last = choice;
  return choice;
};
