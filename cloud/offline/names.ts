import { parse } from 'content-disposition';
import { fittingName } from '../store/nodeName';

/** What the server calls the file, else the end of its address. */
export function nameOf({ headers, url }: Response): string {
  // Many servers write names as they are, though headers are read letter by letter.
  const disposition = Buffer.from(headers.get('content-disposition') ?? '', 'latin1').toString();
  const { filename } = parse(disposition).parameters;
  return filename ? fittingName(filename) : nameOfLink(url);
}

/** The best name as long as no server was asked. */
export function nameOfLink(link: string): string {
  if (!URL.canParse(link)) return fittingName(link);
  const { protocol, pathname, searchParams } = new URL(link);
  if (protocol === 'magnet:') return fittingName(searchParams.get('dn') ?? link);
  return fittingName(decoded(pathname.split('/').findLast(Boolean) ?? 'index.html'));
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
