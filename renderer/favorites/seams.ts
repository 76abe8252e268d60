import { type Action, unbuiltHook } from '../foundation/unbuilt';

export interface StarFile {
  ppdirKey: string;
  pdirKey: string;
  fileId: string;
  filename: string;
}

export const useStar = unbuiltHook<{
  batchQuery: Action<[{ key: string; pdirKey: string; filename: string }[]], Map<string, boolean>>;
  setStarBatch: Action<[{ items: StarFile[]; addStar: boolean }], { succeeded: string[]; failed: unknown[] }>;
}>();
