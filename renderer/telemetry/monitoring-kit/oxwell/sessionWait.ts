import type { Gate, KitProfile, Waiting } from '../core/KitProfile';

const longestMs = 5000;

/** When a visit has ended, what comes next waits for a new one: every record belongs to a visit. */
export const sessionWait: KitProfile['gates'][number] = (kit, resume) => {
  let waiting: Waiting[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const release = () => {
    clearTimeout(timer);
    timer = undefined;
    const records = waiting;
    waiting = [];
    resume(records);
  };
  const stopHearing = kit.events.on('sessionRebuild', release);
  const gate: Gate = {
    pass(records) {
      const isRunning = ['session', 'view', 'action'].some(name => kit.snapshotOf(name));
      if (!kit.optionOf('session') || !kit.hasHadSession || isRunning || kit.sendNow) return records;
      waiting.push(...records);
      if (timer === undefined) {
        timer = setTimeout(release, longestMs);
        kit.events.emit('requestSessionRebuild', undefined);
      }
      return [];
    },
    stop() {
      clearTimeout(timer);
      stopHearing();
      waiting = [];
    },
  };
  return gate;
};
