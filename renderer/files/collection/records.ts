export type CollectionKind =
  'text' | 'link' | 'gallery' | 'audio' | 'video' | 'file' | 'location' | 'richMedia' | 'unknown';

export interface CollectionItem {
  id: string;
  kind: CollectionKind;
  title: string;
  size: number;
  uri?: string;
  thumbUrl?: string;
  durationMs?: number;
  collectTime: number;
  modifyTime: number;
}
