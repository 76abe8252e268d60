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
const mostHours = 5;

/** What somebody may have done on the days up to now, with files that the account has. */
export function fillActivity({ uid }: Account, days: number, { library, activity, clock }: Store): void {
  const start = { place: Number.MIN_SAFE_INTEGER, key: '' };
  const find = (endings: string[]) => library.filesAfter(uid, { endings, docTypes: [] }, start, 60);
  const [files, pictures] = [find(documents), find(['jpg'])];
  const now = new Date(clock.now());
  // Early in the morning they are closer together, so that each day has all of its rows.
  const apart = Math.min(hour, Math.floor((now.getTime() - new Date(now).setHours(0, 0, 0, 0)) / mostHours));
  for (let day = days - 1; day >= 0; day -= 1) {
    const end = new Date(now).setDate(now.getDate() - day);
    const first = pictures[(day * 4) % pictures.length];
    if (day % 3 === 0) {
      for (const picture of pictures.filter(({ parent }) => parent === first?.parent))
        activity.record(uid, 'upload', 'android', picture, end - Math.round(3.5 * apart));
    }
    for (let at = 3 + (day % 3); at > 0; at -= 1) {
      const [action, source] = done[(day + at) % done.length]!;
      const file = files[(day * 5 + at) % files.length];
      if (file) activity.record(uid, action, source, file, end - at * apart);
    }
  }
}
