import { expect, test } from 'vitest';
import type { ConflictCheckResult, UploadIntent } from '../model/records';
import { askAboutConflicts, type ConflictChoice } from './askAboutConflicts';
import { uploadWithConflictCheck } from './uploadWithConflictCheck';

/** What lies in the target folder; `true` for a folder. */
const there = new Map([
  ['a.txt', false],
  ['b.txt', false],
  ['photos', true],
]);

const checkConflicts = async (_dirKey: string, names: string[]): Promise<ConflictCheckResult> => {
  const conflicts = names
    .filter(name => there.has(name))
    .map(fileName => ({ fileName, isDir: there.get(fileName)! }));
  return {
    hasConflict: conflicts.length > 0,
    conflicts,
    nonConflicts: names.filter(name => !there.has(name)),
  };
};

const [replace, skip, cancel] = (['replace', 'skip', 'cancel'] as const).map(
  (action): ConflictChoice => ({ action, applyAll: false }),
) as [ConflictChoice, ConflictChoice, ConflictChoice];
const forAll = (choice: ConflictChoice) => ({ ...choice, applyAll: true });
const files = ['/u/a.txt', '/u/b.txt', '/u/c.txt'];

/** In the order of the uploads: the option, and its paths. */
type Sent = [option: UploadIntent['fileExistOption'], paths: string[]][];
interface Case {
  when: string;
  paths: string[];
  answers: ConflictChoice[];
  sent: Sent;
  isHandedOver?: boolean;
}

test.each<Case>([
  { when: 'nothing was chosen', paths: [], answers: [], sent: [], isHandedOver: false },
  { when: 'no name is taken', paths: ['/u/c.txt'], answers: [], sent: [[2, ['/u/c.txt']]] },
  {
    when: 'one is replaced and one skipped',
    paths: files,
    answers: [replace, skip],
    sent: [
      [1, ['/u/a.txt']],
      [2, ['/u/c.txt']],
    ],
  },
  {
    when: 'all are replaced',
    paths: files,
    answers: [forAll(replace)],
    sent: [
      [1, ['/u/a.txt', '/u/b.txt']],
      [2, ['/u/c.txt']],
    ],
  },
  { when: 'all there is is skipped', paths: ['/u/a.txt'], answers: [skip], sent: [] },
  {
    when: 'the second question is left',
    paths: files,
    answers: [replace, cancel],
    sent: [],
    isHandedOver: false,
  },
  {
    when: 'an answer for all folders comes before a file',
    paths: ['/u/photos', '/u/a.txt'],
    answers: [forAll(replace), skip],
    sent: [[1, ['/u/photos']]],
  },
  {
    when: 'a file meets a folder',
    paths: ['/files/photos', '/u/c.txt'],
    answers: [],
    sent: [[2, ['/files/photos', '/u/c.txt']]],
  },
  {
    when: 'a folder meets a file, after an answer for all files',
    paths: ['/u/b.txt', '/folders/a.txt'],
    answers: [forAll(replace), skip],
    sent: [[1, ['/u/b.txt']]],
  },
  {
    when: 'two of the same name replace one',
    paths: ['/u/a.txt', '/v/a.txt'],
    answers: [replace],
    sent: [
      [1, ['/u/a.txt']],
      [2, ['/v/a.txt']],
    ],
  },
  { when: 'two of the same name are skipped', paths: ['/u/a.txt', '/v/a.txt'], answers: [skip], sent: [] },
])('uploads what is wanted when $when', async ({ paths, answers, sent, isHandedOver = true }) => {
  const left = [...answers];
  const uploads: Sent = [];
  const result = await uploadWithConflictCheck({
    filePaths: paths,
    serviceNow: Date.now,
    pdirKey: 'd',
    ppdirKey: 'p',
    targetPath: '/',
    areFolders: async paths => paths.map(path => path.startsWith('/folders/') || path === '/u/photos'),
    checkConflicts,
    resolveConflicts: conflicts => askAboutConflicts(conflicts, async () => left.shift()!),
    async addUploads(intents) {
      for (const { fileExistOption, filePaths } of intents) uploads.push([fileExistOption, filePaths!]);
    },
  });
  expect(uploads).toEqual(sent);
  expect(result).toBe(isHandedOver);
  expect(left).toEqual([]);
});
