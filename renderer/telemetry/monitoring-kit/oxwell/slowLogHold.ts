import type { Gate, KitProfile, Waiting } from '../core/KitProfile';

const longestMs = 10_000;

/** Whether details of the first screen are worth sending shows when it stands: they wait for it. */
export const slowLogHold: KitProfile['gates'][number] = kit => {
  let held: Waiting[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  const gate: Gate = {
    pass(records) {
      if (!kit.config.forceReportSlowLog) return records;
      if (isOver || kit.isFirstScreenReady || kit.sendNow) {
        const all = [...records, ...held];
        held = [];
        return all;
      }
      timer ??= setTimeout(() => {
        isOver = true;
      }, longestMs);
      held.push(...records.filter(({ record }) => record.isFirstScreenDetails));
      return records.filter(({ record }) => !record.isFirstScreenDetails);
    },
    stop() {
      clearTimeout(timer);
      held = [];
    },
  };
  return gate;
};
