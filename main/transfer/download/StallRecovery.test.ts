import { expect, test } from 'vitest';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import type { DownloadRecord } from './DownloadRecord';
import { StallRecovery } from './StallRecovery';

const idle = -10301;

interface Case {
  download: string;
  record?: Partial<DownloadRecord>;
  fileSha1?: string;
  isOnline?: boolean;
  /** What the link answers; it is not asked when absent. */
  head?: { aligned: boolean; statusCode?: number };
  lastError?: number;
  reason?: 'idle' | 'start_timeout';
  isStopped?: boolean;
  /** Why it fails; none when it goes on. */
  ret?: number;
}

test.for<Case>([
  { download: 'whose link still serves it', head: { aligned: true, statusCode: 200 } },
  { download: 'whose content has changed', head: { aligned: false, statusCode: 200 }, ret: idle },
  { download: 'whose link is dead', head: { aligned: false, statusCode: 403 }, ret: 403 },
  { download: 'whose server is broken', head: { aligned: false, statusCode: 502 }, ret: idle },
  { download: 'without a SHA-1', fileSha1: '', lastError: 404, ret: 404 },
  { download: 'of a machine without a network', isOnline: false, ret: idle },
  { download: 'that has got nowhere since the last time', record: { stallRecoveryBurstCount: 1 }, ret: idle },
  { download: 'that stalls for the ninth time', record: { stallRecoveryTotalCount: 8 }, ret: idle },
  { download: 'that never began', record: { nativeTaskId: undefined }, reason: 'start_timeout', ret: -10303 },
  { download: 'whose engine does not stop', isStopped: false, ret: idle },
])('a stalled download $download ends with $ret', async given => {
  const { record, fileSha1 = 'a'.repeat(40), isOnline = true, head, isStopped = true, reason, ret } = given;
  const outcomes: (TransferEngineEvent | 'goes on')[] = [];
  let isAsked = false;
  const recovery = new StallRecovery({
    isOnline: () => isOnline,
    stopNativeTask: async () => isStopped,
    async checkResumeHead() {
      isAsked = true;
      return head ?? { aligned: true };
    },
    restart: () => outcomes.push('goes on'),
    reportRequests: () => given.lastError,
    httpFailureOf: status => (status === 403 || status === 404 ? 'download/file-gone' : undefined),
    sourceOf: () => ({}),
    finish: (_, event) => outcomes.push(event),
  });
  const stalled = {
    nativeTaskId: 1,
    stallRecoveryBurstCount: 0,
    stallRecoveryTotalCount: 0,
    createParams: { downloadInfo: { fileSize: 5, fileSha1 } },
    ...record,
  };
  await recovery.recover(stalled as DownloadRecord, reason);
  expect(outcomes).toEqual([
    ret ? expect.objectContaining({ error: expect.objectContaining({ ret }) }) : 'goes on',
  ]);
  expect(isAsked).toBe(head !== undefined);
});

test('a stop during the recovery wins', async () => {
  const stalled = {
    nativeTaskId: 1,
    stallRecoveryBurstCount: 0,
    stallRecoveryTotalCount: 0,
    createParams: { downloadInfo: { fileSize: 5, fileSha1: 'a'.repeat(40) } },
  } as DownloadRecord;
  const outcomes: unknown[] = [];
  const note = () => void outcomes.push('something');
  const recovery = new StallRecovery({
    isOnline: () => true,
    stopNativeTask: () => undefined,
    async checkResumeHead() {
      stalled.stallRecovery?.abort();
      return { aligned: true };
    },
    restart: note,
    reportRequests: () => undefined,
    httpFailureOf: () => undefined,
    sourceOf: () => ({}),
    finish: note,
  });
  await recovery.recover(stalled);
  expect(outcomes).toEqual([]);
});
