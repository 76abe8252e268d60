import type { FileKind } from '../../../fileList/kinds/fileKinds';
import { extOfName } from '../../../foundation/helpers/fileTypes';

const endings: Partial<Record<FileKind, string>> = {
  image: 'jpg jpeg png gif webp bmp heic svg tiff ico',
  video: 'mp4 mov mkv avi wmv flv webm m4v',
  music: 'mp3 wav flac aac ogg wma m4a',
  document: 'doc docx rtf',
  spreadsheet: 'xls xlsx csv',
  presentation: 'ppt pptx',
  pdf: 'pdf',
  zip: 'zip 7z tar gz bz2',
  rar: 'rar',
  txt: 'txt log',
  html: 'html htm',
  markdown: 'md markdown',
  ps: 'psd',
  ai: 'ai eps',
  sketch: 'sketch',
  xmind: 'xmind',
  font: 'ttf otf woff woff2',
  apk: 'apk',
  ipa: 'ipa',
};

const kinds = new Map(
  Object.entries(endings).flatMap(([kind, exts]) => exts.split(' ').map(ext => [ext, kind as FileKind])),
);

/** The kind of a file's icon; none for an ending that only `FileTypeIcon` may know. */
export const transferFileKind = (name: string): FileKind | undefined => kinds.get(extOfName(name) ?? '');
