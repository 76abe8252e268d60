import type { Connection } from './connection';

/** Slows a hidden view's animations down; the browser itself slows only hidden windows. */
export function limitFrameRate(connection: Connection): void {
  const request = window.requestAnimationFrame.bind(window);
  const cancel = window.cancelAnimationFrame.bind(window);
  const timers = new Map<number, number>();
  let perSecond = 60;
  let lastId = 0;

  connection.listen(message => {
    if (message.kind === 'frameRate') perSecond = message.perSecond;
  });

  window.requestAnimationFrame = callback => {
    if (perSecond >= 60) return request(callback);
    const id = --lastId; // the browser's own are positive
    const run = () => {
      timers.delete(id);
      callback(performance.now());
    };
    timers.set(id, window.setTimeout(run, 1000 / perSecond));
    return id;
  };
  window.cancelAnimationFrame = id => {
    if (id > 0) return cancel(id);
    window.clearTimeout(timers.get(id));
    timers.delete(id);
  };
}
