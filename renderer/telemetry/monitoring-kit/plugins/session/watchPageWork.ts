import type { Kit } from '../../core/Kit';
import { watchFetch } from '../../hooks/fetchHook';
import { watchOpenedWindows } from '../../hooks/openHook';
import { watchXhr } from '../../hooks/xhrHook';

const quietMs = 100;
const longestMs = 10_000;

/** Calls back once the page has been quiet for a moment: then it has done what a click has asked for. */
export function watchPageWork(kit: Kit, ended: () => void): () => void {
  const running = new Set<unknown>();
  let quiet = setTimeout(end, quietMs);
  const longest = setTimeout(end, longestMs);

  const notice = () => {
    clearTimeout(quiet);
    if (!running.size) quiet = setTimeout(end, quietMs);
  };
  const started = (call: { address: string }) => {
    if (kit.ignores(call.address)) return;
    running.add(call);
    notice();
  };
  /** Calls that began before the click don't count. */
  const finished = (call: unknown) => {
    if (running.delete(call)) notice();
  };

  const changes = new MutationObserver(notice);
  changes.observe(document, { attributes: true, characterData: true, childList: true, subtree: true });
  const loads = new PerformanceObserver(list => {
    if (list.getEntries().some(({ name }) => !kit.ignores(name))) notice();
  });
  loads.observe({ type: 'resource' });
  const stops = [
    () => changes.disconnect(),
    () => loads.disconnect(),
    watchFetch({ started, answered: finished, failed: finished }),
    watchXhr({ started, ended: finished }),
    watchOpenedWindows(notice),
  ];

  function stop(): void {
    clearTimeout(quiet);
    clearTimeout(longest);
    for (const each of stops) each();
  }
  function end(): void {
    stop();
    ended();
  }
  return stop;
}
