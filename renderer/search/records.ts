export interface SearchHit {
  type: 'file' | 'dir' | 'note';
  key: string;
  name: string;
  parentKey: string;
  grandParentKey?: string;
  size: number;
  modifyTime: number;
  fileType?: string;
  highlights: string[];
  thumbUrl?: string;
  valdrenDocsUrl?: string;
  summary?: string;
  highlightSummary?: string;
}

/** A file may lie in two folders. */
export const hitIdOf = ({ key, parentKey }: SearchHit): string => `${key}:${parentKey}`;
