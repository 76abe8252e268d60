import type { Account } from '../store/AccountTable';
import type { Action } from '../store/ActivityTable';
import type { Store } from '../store/Store';

const documents = ['docx', 'xlsx', 'pptx', 'pdf', 'md', 'mp4', 'mp3', 'zip'];
const done: [Action, string][] = [
  ['edit', 'pc'],
  ['upload', 'android'],
  ['download', 'pc'],
  ['rename', 'ios'],
  ['favorite', 'web'],
  ['move', 'mac'],
  ['upload', 'pc'],
];
const hour = 60 * 60 * 1000;

/** What somebody may have done on the days up to now, with files that the account has. */
export function fillActivity({ uid }: Account, days: number, { library, activity }: Store): void {
  const start = { place: Number.MIN_SAFE_INTEGER, key: '' };
  const find = (endings: string[]) => library.filesAfter(uid, { endings, docTypes: [] }, start, 60);
  const [files, pictures] = [find(documents), find(['jpg'])];
  const now = Date.now();
  const record = (at: number, time: number, list: typeof files, [action, source]: [Action, string]) => {
    const node = list[at % list.length];
    if (node) activity.record(uid, action, source, node, time);
  };
  for (let day = days - 1; day >= 0; day--) {
    const evening = now - day * 24 * hour;
    if (day % 3 === 0) {
      for (let at = 0; at < 12; at++) {
        record(day * 4 + at, evening - 3.5 * hour, pictures, ['upload', 'android']);
      }
    }
    for (let at = 3 + (day % 3); at > 0; at--) {
      record(day * 5 + at, evening - at * hour, files, done[(day + at) % done.length]!);
    }
  }
}
