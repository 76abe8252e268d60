import { expect, test } from 'vitest';
import {
  formatTopCounts,
  sanitizeDiagToken,
  sanitizeIpAddress,
  toAttemptBucket,
  toAvgSpeedBps,
  toFileExtBucket,
  toIntString,
  toMedianMs,
  toSizeBucket,
  toTelemetryHost,
} from './encoders';

const mebibyte = 1024 ** 2;

test.each<[unknown, unknown]>([
  [
    [undefined, -1, 0, 1, mebibyte, 1024 * mebibyte].map(toSizeBucket),
    ['unknown', 'unknown', '0', '<1m', '1m-10m', '>=1g'],
  ],
  [
    ['a/.bashrc', 'A.PDF', 'a.tar', 'a.', 'x.y/b', undefined].map(toFileExtBucket),
    ['none', 'pdf', 'other', 'none', 'none', 'none'],
  ],
  [[Number.NaN, 1, 2, 5, 6].map(toAttemptBucket), ['1', '1', '2', '3-5', '6+']],
  [[2.5, -1, Number.POSITIVE_INFINITY].map(toIntString), ['3', undefined, undefined]],
  [
    [toAvgSpeedBps(1000, 500), toAvgSpeedBps(0, 500), toAvgSpeedBps(5, 0)],
    ['2000', undefined, undefined],
  ],
  [
    [toMedianMs([30, 10, 20, 40]), toMedianMs([3, 1, 2]), toMedianMs([])],
    ['25', '2', undefined],
  ],
  [
    formatTopCounts(new Map(Object.entries({ network: 2, auth: 2, disk_space: 1, engine: 1 }))),
    'auth:2,network:2,disk_space:1',
  ],
  [sanitizeDiagToken('a/b c:1', 4), 'abc:'],
  [
    [toTelemetryHost(' Up.Harbel.com '), toTelemetryHost('a/b')],
    ['up.harbel.com', undefined],
  ],
  [
    ['[::1]', '10.0.0.256', '10.0.0.1', 'ab'].map(sanitizeIpAddress),
    ['::1', undefined, '10.0.0.1', undefined],
  ],
])('%o', (told, expected) => expect(told).toEqual(expected));
