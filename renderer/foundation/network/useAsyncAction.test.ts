import { afterEach, expect, test, vi } from 'vitest';
import { ApiError, RequestProtocolError } from '../errors';
import { setNetworkMonitor } from './networkMonitor';
import { type ActionState, makeRuns } from './useAsyncAction';

afterEach(() => setNetworkMonitor({ isOnline: () => true }));

const noAnswer = new ApiError({ status: 0, url: '/' });
const refused = new RequestProtocolError({ ret: 5, retmsg: 'busy', protocol: 'p', cmdName: 'c', cmd: 1 });
const offlineMessage = '网络不可用，请检查网络连接';

test.each([
  { when: 'it works', ends: ['pending', 'fulfilled'] },
  { when: 'the service refuses', failure: refused, ends: ['pending', 'rejected'], message: 'busy' },
  {
    when: 'no answer comes',
    failure: noAnswer,
    ends: ['pending', 'rejected'],
    message: offlineMessage,
    fails: true,
  },
  { when: 'no answer comes, silently', failure: noAnswer, silent: true, ends: ['pending', 'idle'] },
  { when: 'offline', offline: true, ends: ['rejected'], message: offlineMessage, fails: true },
  { when: 'offline, silently', offline: true, silent: true, ends: ['idle'] },
  { when: 'offline, unchecked', offline: true, skipNetworkCheck: true, ends: ['pending', 'fulfilled'] },
])('an action ends as $ends when $when', async row => {
  const { failure, offline = false, silent = false, skipNetworkCheck = false, fails = false } = row;
  setNetworkMonitor({ isOnline: () => !offline });
  const states: ActionState[] = [];
  const action = vi.fn(async (name: string) => {
    if (failure) throw failure;
    return name;
  });
  const { run } = makeRuns(action, { silent, skipNetworkCheck, show: state => states.push(state) });

  const running = run('a');
  if (fails) await expect(running).rejects.toMatchObject({ code: 'NETWORK_OFFLINE' });
  else expect(await running).toBe(row.ends.at(-1) === 'fulfilled' ? 'a' : undefined);
  expect(states.map(state => state.status)).toEqual(row.ends);
  expect(states.at(-1)?.errorMessage).toBe(row.message);
  expect(action).toHaveBeenCalledTimes(row.ends.includes('pending') ? 1 : 0);
});
