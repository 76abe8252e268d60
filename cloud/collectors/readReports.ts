import { type Fields, isRecord } from '../../common/isRecord';
import { telemetryFaults } from '../../common/telemetry/events';
import { hostFaults } from '../../common/telemetry/hostEvents';
import { pageFaults, pageRecordName } from '../../common/telemetry/pageRecords';
import { usageFaults } from '../../common/telemetry/usageEvents';
import type { Report, ReportSource } from './ReportTable';

/** The client's own marks on each record. */
const marks = ['timestamp', 'msg', 'oxwellv2_goto'];

/** The reports in a body; nothing when the body has another form. */
export function readReports(
  body: string,
  isKnown: (body: Fields) => boolean,
  sourceOf: (ext: Fields) => ReportSource,
): Report[] | undefined {
  try {
    const { bean, ext, scheme, d2, ...head } = JSON.parse(body) as Fields;
    if (scheme !== 'v2' || !isRecord(bean) || !Array.isArray(d2) || !isKnown(head)) return undefined;
    const source = sourceOf(JSON.parse(String(ext)));
    return d2.flatMap(({ fields, message }: { fields: string; message: string[] }) =>
      message.map(text => reportOf(source, String(bean.uid ?? ''), JSON.parse(fields), JSON.parse(text))),
    );
  } catch {
    return undefined;
  }
}

function reportOf(source: ReportSource, uid: string, kind: Fields, { name, ...record }: Fields): Report {
  if (name === undefined) {
    const fields = { ...kind, ...record };
    // The host tells its errors so, too.
    const named = source === 'host' ? String(kind.level) : pageRecordName(fields);
    return { source, uid, name: named, fields, faults: source === 'host' ? [] : pageFaults(named, fields) };
  }
  const fields = Object.fromEntries(Object.entries(record).filter(([field]) => !marks.includes(field)));
  const faultsOf = source === 'host' ? hostFaults : telemetryFaults;
  return { source, uid, name: String(name), fields, faults: faultsOf(String(name), fields) };
}

export function readBeacon(query: URLSearchParams): Report {
  const fields = Object.fromEntries(
    Array.from(query, ([field, value]) => [field, field.endsWith('_ext') ? readRecord(value) : value]),
  );
  return {
    source: 'usage',
    name: query.get('event_id') ?? '',
    uid: query.get('uin') ?? '',
    fields,
    faults: usageFaults(fields),
  };
}

function readRecord(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
