import { withoutPrivateParts } from '../../common/telemetry/cleanText';
import type { ReportRecord } from '../../common/telemetry/reportBody';

/** Of a request: what was asked, and who asked. */
const dropped = ['urlQuery', 'reqHeaders', 'resHeaders'];
/** Random, and made by the monitor itself. */
const ownIds = ['id', 'oxwellv2_goto', 'trace', 'span', 'link_session_id', 'link_span_id'];
const ownId = /^([\da-f]{16}|[\da-f]{32})$/;
/** Words in them may have brackets and apostrophes. */
const addresses = /((?:https?|file|wss?|blob|data):[^\s"<>]+)/;
/** These belong to the text around the address. */
const closing = /(?<!['()])['()]+$/;
/** Where a line of a stack trace names its function. */
const calls = /^(\s+at [\w.$<># [\]]*\()/;

/** What the monitor has seen of the page, as it may leave the machine. Its own pages lie in the folder. */
export function cleanPageRecords(records: readonly ReportRecord[], pagesFolder: string): ReportRecord[] {
  const cleanText = remembered(text => cleanPageText(text, pagesFolder));
  const clean = (value: unknown): unknown => {
    if (typeof value === 'string') return cleanText(value);
    if (Array.isArray(value)) return value.map(clean);
    if (typeof value !== 'object' || value === null) return value;
    const kept = Object.entries(value).filter(([name]) => !dropped.includes(name));
    return Object.fromEntries(
      kept.map(([name, inner]) => {
        if (name === 'snapshootInfo') return [name, inside(String(inner))];
        // The browser names it, and "http/1.1" only looks like a path.
        if (name === 'nextHopProtocol') return [name, inner];
        return [name, ownIds.includes(name) && ownId.test(String(inner)) ? inner : clean(inner)];
      }),
    );
  };
  /** For a record that comes as JSON. */
  const inside = remembered(text => {
    try {
      return JSON.stringify(clean(JSON.parse(text)));
    } catch {
      return '{}';
    }
  });
  return records.map(record => clean(record) as ReportRecord);
}

/** Most texts stand in many records. */
function remembered(make: (text: string) => string): (text: string) => string {
  const known = new Map<string, string>();
  return text => {
    const made = known.get(text) ?? make(text);
    known.set(text, made);
    return made;
  };
}

/** Own files and routes keep their place below the folder, and other addresses their host. */
const cleanPageText = (text: string, pagesFolder: string): string =>
  readError(text)
    .split('\n')
    .map(line => {
      const [, call = ''] = calls.exec(line) ?? [];
      const parts = line.slice(call.length).split(addresses);
      return (
        call + parts.map((part, at) => (at % 2 ? cleanAddress(part, pagesFolder) : cleanWords(part))).join('')
      );
    })
    .join('\n');

/** An error comes as JSON without its quotes: only the signs before them are left. Its trail begins with its message. */
function readError(text: string): string {
  const [before, message, trail] = text.split(/Error\.message: (.*) \\n {2}Error\.stack: /s);
  if (trail === undefined) return text;
  const told = trail === 'undefined' ? message! : trail;
  return before + told.replace(/\\n(?=\s+at )/g, '\n').replace(/\\(.*\\|.*)/g, '"***"');
}

/** In other scripts than ours there are only words of people and of our own screens, as in the trails of the host. */
const cleanWords = (text: string): string => withoutPrivateParts(text).replace(/\P{ASCII}+/gu, '***');

function cleanAddress(text: string, pagesFolder: string): string {
  const [end = ''] = (!text.includes('(') && closing.exec(text)) || [];
  const address = text.slice(0, text.length - end.length);
  if (!address.startsWith(pagesFolder)) {
    return ((URL.canParse(address) && new URL(address).host) || '[url]') + end;
  }
  const own = address.slice(pagesFolder.length).replace(/\?[^#:]*/g, '');
  return own.replace(/['(),;].*/, '') + end;
}
