import { afterEach, expect, test, vi } from 'vitest';
import type { RendererLogLine } from '../../common/bridgeRecords';
import { colourOf, createLogger } from './log';

afterEach(() => vi.unstubAllGlobals());

test('a page without an adapter logs through the bridge, whatever the values are', () => {
  const lines: RendererLogLine[] = [];
  vi.stubGlobal('vdBridge', { ipc: { send: (_channel: string, line: RendererLogLine) => lines.push(line) } });
  const written = vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.useFakeTimers({ now: new Date(2026, 0, 2, 9, 5, 3, 42) });

  const circle: { self?: object } = {};
  circle.self = circle;
  const error = Object.assign(new TypeError('no'), { stack: '' });
  const log = createLogger('LoginPage');
  log.debug('never');
  log.warn('a', { b: 1 }, null, undefined, error, circle);
  vi.useRealTimers();

  const line = '09:05:03.042 a {"b":1} null undefined TypeError: no [object Object]';
  expect(lines).toEqual([{ level: 'warn', mod: 'LoginPage', line }]);
  expect(written).toHaveBeenCalledOnce();
});

test('a module keeps its colour', () => {
  const modules = ['LoginPage', 'transfer-diag', ''];
  expect(modules.map(colourOf)).toEqual(['#722ED1', '#2F54EB', '#52C41A']);
});
