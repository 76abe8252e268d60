import { expect, test, vi } from 'vitest';
import { action, ScreenActions } from './useActions';

test('a screen is drawn anew only for the states that it has read', async () => {
  const work = async (name: string) => name;
  const actions = new ScreenActions({ rename: action(work), move: action(work), plain: work });
  const drawn = vi.fn();
  actions.follow(drawn);
  const first = actions.current();
  expect(first.rename.state.status).toBe('idle');
  expect(await first.move.run('a')).toBe('a');
  expect([drawn.mock.calls.length, actions.current()]).toEqual([0, first]);

  const { rename, move } = first;
  const running = rename.run('b');
  expect([drawn.mock.calls.length, actions.current().rename.state.status]).toEqual([1, 'pending']);
  await running;
  const last = actions.current();
  expect(last.rename.state.status).toBe('fulfilled');
  expect([last.rename === rename, last.move === move, last.plain === work]).toEqual([false, true, true]);
  expect(last.move.state.status).toBe('fulfilled');
});
