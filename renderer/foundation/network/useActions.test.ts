import { expect, test, vi } from 'vitest';
import { makeActions, methods } from './useActions';

test('a screen is drawn anew only for the states that it has read', async () => {
  class Service {
    private readonly greeting = 'hello';
    async rename(name: string) {
      return `${this.greeting} ${name}`;
    }
    move = async (name: string) => name;
  }
  const service = new Service();
  const drawn = vi.fn();
  const actions = makeActions({ ...methods(service, ['rename', 'move']), plain: service.move }, drawn);
  expect(actions.rename.state.status).toBe('idle');
  expect(await actions.move.run('a')).toBe('a');
  expect(drawn).not.toHaveBeenCalled();

  const running = actions.rename.run('b');
  expect([drawn.mock.calls.length, actions.rename.state.status]).toEqual([1, 'pending']);
  expect(await running).toBe('hello b');
  expect([drawn.mock.calls.length, actions.rename.state.status]).toEqual([2, 'fulfilled']);
  expect([actions.move.state.status, actions.plain]).toEqual(['fulfilled', service.move]);
});
