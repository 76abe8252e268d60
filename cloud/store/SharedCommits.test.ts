import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { SharedCommits } from './SharedCommits';

test.each([
  { when: 'one of them fails', ofNoParent: [], written: ['a', 'c'] },
  { when: 'the commit fails', ofNoParent: ['d'], written: [] },
])('changes of one turn are answered as they are written when $when', async ({ ofNoParent, written }) => {
  const db = new Database(':memory:');
  db.exec(`CREATE TABLE parents (name PRIMARY KEY);
    CREATE TABLE files (name, parent REFERENCES parents DEFERRABLE INITIALLY DEFERRED)`);
  const add = db.prepare('INSERT INTO files VALUES (?, ?)');
  const commits = new SharedCommits(db);
  const outcomes = await Promise.allSettled([
    ...['a', 'b', 'c'].map(name =>
      commits.add(() => {
        add.run(name, null);
        if (name === 'b') throw new Error('refused');
        return name;
      }),
    ),
    ...ofNoParent.map(name => commits.add(() => add.run(name, 'none'))),
  ]);
  expect(outcomes.flatMap(each => (each.status === 'fulfilled' ? [each.value] : []))).toEqual(written);
  expect(db.prepare('SELECT name FROM files').pluck().all()).toEqual(written);
});
