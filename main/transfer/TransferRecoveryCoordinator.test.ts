import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { channels } from '../../bridge/channels';
import { Signal } from '../../shell/signal';
import type { ShellPage } from '../../shell/types';
import { BridgeRegistry } from '../bridge/registry';
import { AppStorageDatabase } from '../storage/AppStorageDatabase';
import { TransferRecoveryCoordinator } from './TransferRecoveryCoordinator';

const page = () =>
  ({
    destroyed: false,
    closed: new Signal(),
    documentReady: new Signal(),
    navigated: new Signal(),
  }) as unknown as ShellPage & {
    documentReady: Signal;
    navigated: Signal<[string]>;
  };

function storeAndRuns() {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-recovery-'));
  const store = new AppStorageDatabase(path.join(folder, 'a.db'));
  onTestFinished(() => {
    store.close();
    rmSync(folder, { recursive: true });
  });
  const run = (uid = '7') => {
    const registry = new BridgeRegistry();
    const coordinator = new TransferRecoveryCoordinator({
      app: { pageGone: new Signal() },
      getAppStorage: () => store,
      getUid: () => uid,
    });
    coordinator.register(registry);
    const owner = page();
    coordinator.setOwner(owner);
    const flush = (writes?: unknown, from = owner) =>
      registry.sync(from, channels.transferRecovery.flush, [writes]);
    const claim = (revision: unknown) => registry.sync(owner, channels.transferRecovery.claim, [revision]);
    return { coordinator, owner, flush, claim };
  };
  return { store, run };
}

const lists = (quitRevision: unknown) => ['transfer_tasks_7', JSON.stringify({ v: 2, quitRevision })];

function quitInOrder({ coordinator, flush }: ReturnType<ReturnType<typeof storeAndRuns>['run']>): unknown {
  coordinator.beginQuit();
  const revision = flush();
  expect(flush([['transfer_tasks_7:a0', '{}'], lists(revision)])).toBe(true);
  coordinator.finishQuit();
  return revision;
}

test('the next run may go on once, when it finds the lists of the quit', () => {
  const { store, run } = storeAndRuns();
  const revision = quitInOrder(run());
  expect(store.get('transfer_tasks_7:a0')).toBe('{}');
  const next = run();
  expect([next.claim('other'), next.claim(revision)]).toEqual([false, false]);

  const again = quitInOrder(next);
  const third = run();
  expect([third.claim(again), third.claim(again)]).toEqual([true, false]);
  expect(run().claim(again)).toBe(false);
});

test.for([
  { when: 'another account is signed in', uid: '8', meanwhile: () => {} },
  {
    when: 'the page was loaded anew',
    uid: '7',
    meanwhile({ owner }: { owner: ReturnType<typeof page> }) {
      owner.documentReady.emit();
      owner.navigated.emit('file:///x');
    },
  },
])('nothing is offered when $when', ({ uid, meanwhile }) => {
  const { run } = storeAndRuns();
  const revision = quitInOrder(run());
  const next = run(uid);
  meanwhile(next as never);
  expect(next.claim(revision)).toBe(false);
});

test('a quit takes the lists of its account alone, whole and once', () => {
  const { store, run } = storeAndRuns();
  const { coordinator, owner, flush } = run();
  expect(flush()).toBe(false);
  coordinator.beginQuit();
  const revision = flush();
  for (const writes of [
    [],
    'x',
    [lists('other')],
    [lists(revision), lists(revision)],
    [lists(revision), ['transfer_tasks_8', '{}']],
    [lists(revision), ['transfer_tasks_7:a0', 'x', 'y']],
    [lists(revision), ['transfer_tasks_7:a0', 5]],
  ])
    expect(flush(writes)).toBe(false);
  expect(flush([lists(revision)], page())).toBe(false);
  expect(store.get('transfer_tasks_7')).toBeUndefined();
  expect([owner, page()].map(writer => coordinator.ignoresWrite(writer, 'transfer_tasks_7:a3'))).toEqual([
    false,
    true,
  ]);
  expect(flush([lists(revision)])).toBe(true);
  expect(coordinator.ignoresWrite(owner, 'transfer_tasks_7')).toBe(true);
  expect(coordinator.ignoresWrite(owner, 'transfer_tasks_70')).toBe(false);
  expect([flush(), flush([lists(revision)])]).toEqual([false, false]);
});
