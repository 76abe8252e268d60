export type FileKind = 'folder' | 'document' | 'sheet' | 'photo' | 'video' | 'music' | 'notes' | 'other';

const extensions: Partial<Record<FileKind, string>> = {
  document: 'doc docx pdf ppt pptx txt md',
  sheet: 'xls xlsx csv',
  photo: 'jpg jpeg png gif webp heic bmp svg',
  video: 'mp4 mov avi mkv wmv flv m4v',
  music: 'mp3 wav m4a flac aac ogg',
  notes: 'note',
};

const kindOf = new Map(
  Object.entries(extensions).flatMap(([kind, list]) =>
    list.split(' ').map(extension => [extension, kind as FileKind] as const),
  ),
);

/** What statistics call a file, by its name alone. They know other kinds than the screens do. */
export function classifyFileKind(name: string): FileKind {
  if (name.endsWith('/')) return 'folder';
  const dot = name.lastIndexOf('.');
  return (dot >= 0 && kindOf.get(name.slice(dot + 1).toLowerCase())) || 'other';
}
