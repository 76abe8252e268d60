export interface LibraryFile {
  fileId: string;
  filename: string;
  size: number;
  ctime: number;
  mtime: number;
  pdirKey: string;
  ppdirKey: string;
  starTime?: number;
  signature: string;
  thumbUrl?: string;
  singer?: string;
  album?: string;
  takeTime?: number;
  valdrenDocsUrl?: string;
}
