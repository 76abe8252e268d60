import { parse } from 'content-disposition';
import { fittingName } from '../store/nodeName';

/** What the server calls the file, else the end of its address. */
export function nameOf({ headers, url }: Response): string {
  const { filename } = parse(headers.get('content-disposition') ?? '').parameters;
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
