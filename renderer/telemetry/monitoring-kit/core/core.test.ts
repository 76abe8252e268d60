/*
 * Checks the kit's small helpers by worked examples: return codes, stream events, timings, the
 * server's clock, text for reports, the repeat limit and trace headers. The cases stand on their
 * own and share only the clock, which one of them fakes.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { RepeatLimit } from '../../../../common/telemetry/RepeatLimit';
import { parseSseChunk, retCodeParser } from './answers';
import { timeGap } from './Sampling';
import { safeStringify } from './texts';
import { computeFluency, timingDiff } from './timing';
import { readTrace } from './traceHeaders';

// Without this, tests after the one with the faked clock would run on it too.
afterEach(() => vi.useRealTimers());

test.each([
  ['{"retcode":0}', '0', false],
  ['{"RetCode":"E7"}', 'E7', true],
  ['{"ret":"未知"}', 'unknown', false],
  ['no JSON', 'unknown', false],
])('the answer %s says %s', async (body, code, isErr) => {
  expect(await retCodeParser(body, {}, { url: '', ctx: undefined, payload: '' })).toEqual({ code, isErr });
});

test('the first event of a stream is read', () => {
  // "soon" doesn't begin with a digit, so there is no retry; "next" comes after the blank line and
  // belongs to a second event.
  expect(parseSseChunk('event: a\ndata: b: c\ndata:d\nretry: soon\n\ndata: next')).toEqual({
    event: 'a',
    data: 'b: c\nd',
    id: '',
  });
  // The scores are 1, 0.5 and 0, with a mean of 0.5; the last gap is over a minute, hence stuck.
  expect(computeFluency([100, 700, 70_000])).toEqual({ fluency: 0.5, isStuck: true });
});

test('times that can not be are -1', () => {
  const spans: [number, number][] = [
    [10, 5],
    [0, 0],
    [0, 12.346],
  ];
  expect(spans.map(([start, end]) => timingDiff(start, end))).toEqual([-1, -1, 12.35]);
});

test.each([
  [1, 8800],
  [1000, 8_800_000],
])("the server's clock is found in units of %d ms", (unit, gap) => {
  const answer = { server_time: 10_000, start_server_time: 9900 };
  // The expected gap is the middle of the server's times less the middle of the local ones: 9950 -
  // 1150 = 8800 units.
  expect(timeGap(answer, 1000 * unit, 1300 * unit, unit)).toBe(gap);
});

test('whatever is reported becomes text, but nothing that holds the page', () => {
  const round: Record<string, unknown> = { name: 'round' };
  round.self = round;
  class Fiber {
    props = { rows: ['private'] };
  }
  expect(safeStringify(round)).toBe('{"name":"round","self":"[Circular self]"}');
  expect(safeStringify({ fiber: new Fiber() })).toBe('{"fiber":"[Fiber]"}');
  expect(safeStringify(new Error('gone'))).toContain('Error.message: gone');
});

test('one thing passes so many times, and again a minute after the first that did not', () => {
  vi.useFakeTimers();
  const limit = new RepeatLimit();
  const passed = () => Array.from({ length: 100 }, () => limit.admits('same', 60)).filter(Boolean).length;
  // Of the first hundred tries 60 pass, of the next none, while another key has its own count.
  expect([passed(), passed(), limit.admits('other', 60)]).toEqual([60, 0, true]);
  vi.advanceTimersByTime(60_000);
  expect(passed()).toBe(60);
});

// In the second case both headers are there, and sw8 wins because it comes first in traceHeaders.
test.each([
  [{ traceparent: '00-t-s-01' }, ['t', 's']],
  [{ b3: 't-s-1', sw8: `1-${btoa('t')}-${btoa('u')}-1` }, ['t', 'u']],
  [{}, ['', '']],
])('the trace of %o', (headers: Record<string, string>, trace) => {
  expect(readTrace(name => headers[name])).toEqual(trace);
});
