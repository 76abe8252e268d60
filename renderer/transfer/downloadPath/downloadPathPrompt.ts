import { OneByOne } from '../../../common/OneByOne';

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
const questions = new OneByOne();

/** Replaces any earlier one. */
export function registerDownloadPathPrompt(next: Handler): () => void {
  handler = next;
  return () => {
    if (handler === next) handler = undefined;
  };
}

/** Asks the user where a download shall go, once the question before has its answer. Null when it shall not. */
export const requestDownloadSavePath: Handler = prompt =>
  questions.take(async () => (await handler?.(prompt)) ?? null);
