import { expect, test } from 'vitest';
import { diagHostOf, extractUploadHost, normalizeDiagIp } from '../../common/diagAddresses';
import { mapOsErrorToTransferCode } from '../../common/transferErrorCode';
import { mapEngineErrorCode, normalizeEngineError, type UploadEngineError } from './failures';

test.for([
  { code: ' enospc ', direction: 'upload', means: -10105 },
  { code: 'ENOENT', direction: 'upload', means: -10501 },
  { code: 'ENOENT', direction: undefined, means: -10106 },
  { code: 'SQLITE_BUSY_SNAPSHOT', direction: undefined, means: -10106 },
  { code: 'SQLITE_BUSYX', direction: undefined, means: undefined },
  { code: ' ', direction: undefined, means: undefined },
])('$code of the system means $means for a transfer ($direction)', ({ code, direction, means }) => {
  expect(mapOsErrorToTransferCode(code, direction)).toBe(means);
});

test.for([
  { code: -1, message: 'write: No space left on device', means: -10105 },
  { code: -1, message: 'EACCES: permission denied, disk full', means: -10105 },
  { code: 5, message: 'Access is denied', means: -10106 },
  { code: -1, message: undefined, means: -10204 },
  { code: 40001, message: 'timeout', means: 40001 },
])("the engine's $code with $message means $means", ({ code, message, means }) => {
  expect(mapEngineErrorCode(code, message)).toBe(means);
});

test.for([
  { error: { errorCode: 12, code: 34 }, number: 12 },
  { error: { errorCode: 1.5, code: 34 }, number: 34 },
  { error: { code: 'GenericFailure', message: 'no (code -7)' }, number: -7 },
  { error: { code: 'GenericFailure', message: 'no (code -7) yet' }, number: undefined },
])('the number of $error is $number', ({ error, number }) => {
  const normal = normalizeEngineError(error);
  if (number === undefined) expect(normal).toBe(error);
  else expect((normal as UploadEngineError).errorCode).toBe(number);
});

test('of an address only a clean host is told', () => {
  expect(diagHostOf('https://User:pw@Files.Example/a?key=1')).toBe('files.example');
  expect(diagHostOf('nonsense')).toBeUndefined();
  expect(['UP.example:443', 'up:80', 'http://up/', 'up.example a'].map(extractUploadHost)).toEqual([
    'up.example',
    undefined,
    'up',
    undefined,
  ]);
  expect(['[2001:DB8::1]', '10.0.0.256', '10.0.0.1 '].map(normalizeDiagIp)).toEqual([
    '2001:db8::1',
    undefined,
    '10.0.0.1',
  ]);
});
