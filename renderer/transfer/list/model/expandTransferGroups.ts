import type { TaskRow } from './TaskRow';

type Rows = readonly TaskRow[];

const isMoving = ({ raw }: TaskRow) => raw.status === 'running' || raw.status === 'done';

/** What lies directly in each folder of the list. */
export function groupChildren(rows: Rows): ReadonlyMap<string, Rows> {
  const groups = new Map<string, TaskRow[]>();
  for (const row of rows) if (row.isGroup) groups.set(row.id, []);
  if (groups.size) for (const row of rows) if (row.raw.parentId) groups.get(row.raw.parentId)?.push(row);
  return groups;
}

/** The list forgets what has ended long ago. Of a folder that has lost some, it can't tell how many there were. */
function countOf({ raw }: TaskRow, children: Rows): number | undefined {
  const listed = children.reduce((sum, child) => sum + child.raw.totalBytes, 0);
  return raw.status === 'completed' && listed < raw.totalBytes ? undefined : children.length;
}

/** The rows to show: what lies in a folder stands right below it, what moves first, or not at all. */
export function expandTransferGroups(rows: Rows, expandedIds: ReadonlySet<string>): Rows {
  const groups = groupChildren(rows);
  if (!groups.size) return rows;
  const shown: TaskRow[] = [];
  const show = (row: TaskRow, depth: number) => {
    const place = depth ? { isChild: true as const, indentLevel: depth } : {};
    const children = row.isGroup && groups.get(row.id);
    if (!children) {
      shown.push(depth ? row.at(place) : row);
      return;
    }
    const isExpanded = expandedIds.has(row.id);
    shown.push(row.at({ ...place, childCount: countOf(row, children), isExpanded }));
    if (!isExpanded) return;
    for (const child of children) if (isMoving(child)) show(child, depth + 1);
    for (const child of children) if (!isMoving(child)) show(child, depth + 1);
  };
  for (const row of rows) if (!row.raw.parentId || !groups.has(row.raw.parentId)) show(row, 0);
  return shown;
}
