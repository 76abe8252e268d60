import { withoutPrivateParts } from '../../common/telemetry/cleanText';
import type { ReportRecord } from '../../common/telemetry/reportBody';

/** Of a request: what was asked, and who asked. */
const dropped = ['urlQuery', 'reqHeaders', 'resHeaders'];
/** Random, and made by the monitor itself. */
const ownIds = ['id', 'oxwellv2_goto', 'trace', 'span', 'link_session_id', 'link_span_id'];
const ownId = /^([\da-f]{16}|[\da-f]{32})$/;
const addresses = /((?:https?|file|wss?|blob|data):[^\s'"<>()]+)/;

/** What the monitor has seen of the page, as it may leave the machine. Its own pages lie in the folder. */
export function cleanPageRecord(record: ReportRecord, pagesFolder: string): ReportRecord {
  const clean = (value: unknown): unknown => {
    if (typeof value === 'string') return cleanPageText(value, pagesFolder);
    if (Array.isArray(value)) return value.map(clean);
    if (typeof value !== 'object' || value === null) return value;
    const kept = Object.entries(value).filter(([name]) => !dropped.includes(name));
    return Object.fromEntries(
      kept.map(([name, inner]) => {
        if (name === 'snapshootInfo') return [name, inside(inner)];
        return [name, ownIds.includes(name) && ownId.test(String(inner)) ? inner : clean(inner)];
      }),
    );
  };
  /** It is a record in a text. */
  const inside = (text: unknown) => {
    try {
      return JSON.stringify(clean(JSON.parse(String(text))));
    } catch {
      return '{}';
    }
  };
  return clean(record) as ReportRecord;
}

/** Own files and routes keep their place below the folder, and other addresses their host. */
function cleanPageText(text: string, pagesFolder: string): string {
  return text
    .split(addresses)
    .map((part, index) => (index % 2 ? cleanAddress(part, pagesFolder) : withoutPrivateParts(part)))
    .join('');
}

function cleanAddress(address: string, pagesFolder: string): string {
  if (address.startsWith(pagesFolder)) return address.slice(pagesFolder.length).replace(/\?[^#:]*/g, '');
  return (URL.canParse(address) && new URL(address).host) || '[url]';
}
