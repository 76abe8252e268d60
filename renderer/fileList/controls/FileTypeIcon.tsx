import { FileKindPicture } from '../../kit/drawings/FileKindPicture';
import { type FileKind, fileKindOf } from '../kinds/fileKinds';

interface FileTypeIconProps {
  /** Wins over the ending. */
  type?: FileKind;
  ext?: string;
  size?: number;
  /** A folder that collects files from others. */
  variant?: 'inbox';
}

/** Kinds that are drawn like another. */
const aliases = { archive: 'zip', code: 'html' } as const;

export function FileTypeIcon({ type, ext = '', size = 24, variant }: FileTypeIconProps) {
  const kind = type ?? fileKindOf(ext.toLowerCase());
  const picture = kind === 'archive' || kind === 'code' ? aliases[kind] : kind;
  return <FileKindPicture kind={picture === 'folder' && variant ? 'folder-inbox' : picture} size={size} />;
}
