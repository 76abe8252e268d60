import { isPlainRecord } from '../../../../../common/isRecord';
import { generateTraceId } from '../../core/identifiers';

/** Of the query, the cookie and the storage. */
const sessionKey = 'oxwell_session_id';
const linkKeys = ['link_session_id', 'link_span_id'] as const;

export interface SessionOrigin {
  id: string;
  session_from: string;
  link_session_id?: string;
  link_span_id?: string;
}

type Source = (needs: { topic: string; generator: unknown }) => SessionOrigin | undefined;

const cookieOf = (name: string): string | undefined =>
  document.cookie
    .split('; ')
    .find(cookie => cookie.startsWith(`${name}=`))
    ?.slice(name.length + 1);

const from = (session_from: string, id: unknown): SessionOrigin | undefined =>
  typeof id === 'string' && id ? { id, session_from } : undefined;

/** Of the page, for all who ask. */
const ownId = generateTraceId();

const sources = {
  generator({ generator }) {
    const made: unknown = typeof generator === 'function' ? generator() : undefined;
    if (!isPlainRecord(made)) return from('self_inject', made);
    const links = Object.fromEntries(linkKeys.map(key => [key, made[key]]));
    const origin = from('self_inject', made[sessionKey]);
    return origin && { ...origin, ...links };
  },
  query: () => from('url_query', new URLSearchParams(location.search).get(sessionKey)),
  cookies() {
    // Pages from files have none, and stand still while the browser looks for them.
    if (location.protocol === 'file:') return undefined;
    const origin = from('cookies', cookieOf(sessionKey));
    if (!origin) return undefined;
    const links = Object.fromEntries(linkKeys.map(key => [key, cookieOf(key)]));
    // biome-ignore lint/suspicious/noDocumentCookie: the other way exists only in pages from the web.
    for (const key of [sessionKey, ...linkKeys]) document.cookie = `${key}=; max-age=0; path=/`;
    return { ...origin, ...links };
  },
  /** The session that a page of another topic has stored. */
  storage({ topic }) {
    const stored: unknown = JSON.parse(localStorage.getItem(sessionKey) ?? 'null');
    return isPlainRecord(stored) && stored.id !== topic ? from('local_storage', stored.sessionId) : undefined;
  },
  server() {
    const parent = document.querySelector<HTMLMetaElement>('meta[name=traceparent]');
    return from('server_inject', parent?.content.split('-')[1]);
  },
  page: () => from('self_generate', ownId),
} satisfies Record<string, Source>;

export type SessionSource = keyof typeof sources;

/** The first that has a session gives it. */
export function findSession(order: readonly SessionSource[], needs: Parameters<Source>[0]): SessionOrigin {
  for (const name of order) {
    try {
      const found = (sources[name] as Source)(needs);
      if (found) return found;
    } catch {
      // Then it has none.
    }
  }
  return newSession();
}

export const newSession = (): SessionOrigin => ({ id: generateTraceId(), session_from: 'self_generate' });

export function keepSession(session?: { id: string; sessionId: string }): void {
  try {
    if (session) localStorage.setItem(sessionKey, JSON.stringify(session));
    else localStorage.removeItem(sessionKey);
  } catch {
    // The next page begins a session of its own.
  }
}
