/** One thing that is told. Its kind stands beside its own fields. */
export type ReportRecord = Record<string, unknown> & {
  timestamp: number;
  type?: string;
  level?: string;
  plugin?: string;
  /** Where the page was at that moment: a record, as text. */
  snapshootInfo?: string;
};

export interface ReportHead {
  /** How the collector knows who reports. */
  target: { topic: string } | { productId: string; appKey: string };
  /** What holds for all records. */
  bean: object;
  ext?: object;
  v: string;
}

/** What a collector gets. Records of one kind stand together. */
export function reportBody(
  records: readonly ReportRecord[],
  { target, bean, ext = {}, v }: ReportHead,
): string {
  const groups = new Map<string, string[]>();
  for (const { snapshootInfo, type, level, plugin, ...message } of records) {
    const fields = JSON.stringify({ ...readRecord(snapshootInfo), type, level, plugin });
    const group = groups.get(fields) ?? [];
    groups.set(fields, group);
    group.push(JSON.stringify(message));
  }
  return JSON.stringify({
    ...target,
    bean,
    ext: JSON.stringify(ext),
    scheme: 'v2',
    d2: Array.from(groups, ([fields, message]) => ({ fields, message })),
    v,
  });
}

function readRecord(text = '{}'): object {
  try {
    return JSON.parse(text);
  } catch {
    return {};
  }
}
