import { expect, test } from 'vitest';
import { findWrongField } from './findWrongField';

const file = (more: object) => ({ FileItem_items: [{ file_id: 'f', file_size: 7, filename: 'a', ...more }] });

test.for([
  { when: 'all is well', sent: {}, read: {} },
  { when: 'a return code is a text', sent: { retcode: '1053' }, read: { retcode: 1053 } },
  { when: 'a record is unknown', sent: { own: { file_id: 7 } }, read: { own: { file_id: 7 } } },
  { when: 'a key is null', sent: { file_id: null }, read: { file_id: undefined } },
  { when: 'what is only shown is of another kind', sent: { filename: [] }, read: { filename: undefined } },
  { when: 'so is a version', sent: { file_version: '3' }, read: { file_version: undefined } },
  { when: 'so is a record', sent: { ext_info: 'x' }, read: { ext_info: undefined } },
  { when: 'a field is unknown', sent: { colour: 3 }, read: { colour: 3 } },
  { when: 'a common word means something else', sent: { status: 'ok' }, read: { status: undefined } },
])('an answer can be read when $when', ({ sent, read }) => {
  const answer = file(sent);
  expect(findWrongField(answer)).toBeUndefined();
  expect(answer).toEqual(file(read));
});

const nested = JSON.parse(`${'{"ext_info":'.repeat(20_000)}{}${'}'.repeat(20_000)}`);

test.for([
  { sent: file({ file_id: 7 }), field: 'file_id' },
  { sent: file({ file_size: '7' }), field: 'file_size' },
  { sent: file({ file_sha: [] }), field: 'file_sha' },
  { sent: { server_version: 7 }, field: 'server_version' },
  { sent: { FileItem_items: [null] }, field: 'FileItem_items' },
  { sent: nested, field: 'depth' },
])('an answer is of no use with another kind of $field', ({ sent, field }) => {
  expect(findWrongField({ ...sent })).toBe(field);
});
