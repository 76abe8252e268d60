import { createHash } from 'node:crypto';
import { markdownNoteType } from '../../common/wire/harbelNote';

// Every pattern here reads a note of 16 MiB once, whatever is in it.

const unread = /<!--[\s\S]*?(-->|$)|<(script|style|template|noscript)\b[\s\S]*?(<\/\2[^<>]*>|$)/gi;
const withinWords = /<\/?(a|b|code|del|em|font|i|ins|mark|s|small|span|strike|strong|sub|sup|u)\b[^<>]*>/gi;
const link = /!?\[([^[\]]*)\]\([^()]*\)/g;
const picture = /data:image\/(?:png|jpe?g|gif|webp);base64,([a-z\d+/=]+)/i;

const signs: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };

function signOf(entity: string, name: string): string {
  if (!name.startsWith('#')) return signs[name.toLowerCase()] ?? entity;
  const code = Number(name.replace(/^#(x?)/i, (_, x) => (x ? '0x' : '')));
  return code <= 0x10ffff ? String.fromCodePoint(code) : entity;
}

/** What people read in a note, in one line. */
export function noteText(type: number, body: string): string {
  const text =
    type === markdownNoteType
      ? body.replace(link, '$1')
      : body
          .replace(unread, '')
          .replace(withinWords, '')
          .replace(/<[^<>]*>/g, ' ')
          .replace(/&(#x[\da-f]{1,6}|#\d{1,7}|[a-z]{2,6});/gi, signOf);
  return text.replace(/\s{2,}|[^\S ]/g, ' ').trim();
}

/** The first picture that lies in the note itself. */
export function notePicture(body: string): { digest: string; content: Buffer } | undefined {
  const text = picture.exec(body)?.[1];
  if (!text) return undefined;
  const content = Buffer.from(text, 'base64');
  return { digest: createHash('sha1').update(content).digest('hex'), content };
}
