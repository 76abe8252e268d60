import type { DriveNode } from '../store/NodeTable';
import type { Note } from '../store/NoteTable';
import { sizeText } from '../web/sizeText';
import { drawing, nameMarkup } from './visitorPage';
import type { VisitorTexts } from './visitorTexts';

/** Which name endings have which drawing. */
const kinds: Record<string, RegExp> = {
  image: /\.(jpe?g|png|gif|webp|svg|bmp|heic|tiff)$/i,
  video: /\.(mp4|mov|mkv|avi|flv|wmv|webm|m4v)$/i,
  music: /\.(mp3|wav|flac|aac|ogg|wma|m4a)$/i,
  document: /\.(docx?|rtf|md)$/i,
  spreadsheet: /\.(xlsx?|csv)$/i,
  presentation: /\.pptx?$/i,
  pdf: /\.pdf$/i,
  zip: /\.(zip|rar|7z|tar|gz)$/i,
  txt: /\.(txt|log)$/i,
  html: /\.(html?|[jt]sx?|py|go|rs|json|ya?ml|java|c|cpp|h)$/i,
};

const documentKinds: Record<string, string> = {
  sheet: 'spreadsheet',
  smartsheet: 'spreadsheet',
  slide: 'presentation',
};

function kindOf({ is_dir, doc_type, name }: DriveNode): string {
  if (is_dir) return 'folder';
  if (doc_type) return documentKinds[doc_type] ?? 'document';
  return Object.keys(kinds).find(kind => kinds[kind]!.test(name)) ?? 'unknown';
}

/** Folders lead to where they are listed, files to their bytes, notes and online documents to their text. */
export const entryList = (
  entries: readonly (DriveNode | Note)[],
  share: string,
  { say }: VisitorTexts,
): string =>
  `<ul>${entries
    .map(node => {
      if ('title' in node) {
        return `<li><a href="/s/${share}/note?id=${node.id}">${drawing('note')}${nameMarkup(node.title)}</a></li>`;
      }
      const target = node.is_dir ? `/s/${share}?dir=${node.key}` : `/s/${share}/file?id=${node.key}`;
      const size =
        node.is_dir || node.doc_type
          ? ''
          : `<span>${sizeText(node.size)}${drawing('download', say('下载'))}</span>`;
      return `<li><a href="${target}">${drawing(kindOf(node))}${nameMarkup(node.name)}${size}</a></li>`;
    })
    .join('')}</ul>`;
