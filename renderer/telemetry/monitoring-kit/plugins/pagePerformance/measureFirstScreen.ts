/**
 * Finds when the visible part of the page first stood and hands that time to a callback. Additions
 * to the document are collected with their time and size; every three seconds, four times at most,
 * a decision takes the last marked addition, or else the largest one in view. A first contentful
 * paint while a marked element is there ends the wait earlier. If the last decision has found
 * nothing, the callback gets 0.
 */
const marked = '[OXWELL-FIRST-SCREEN-TIMING]';
const ignored = '[OXWELL-IGNORE-FIRST-SCREEN-TIMING]';
const skipped = 'script, style, link, br';
const decisionMs = 3000;
const mostRetries = 3;

interface Growth {
  element: Element;
  at: number;
  size: number;
}

/** When the part of the page that one sees first stood: marked elements, or the largest that was added. */
export function measureFirstScreen(done: (time: number) => void): () => void {
  let growths: Growth[] = [];
  let markedAt = 0;
  let time = 0;
  let retries = mostRetries;
  let timer = setTimeout(decide, decisionMs);

  const changes = new MutationObserver(list => {
    const at = performance.now();
    const added = list.flatMap(({ addedNodes }) => [...addedNodes]).filter(node => node instanceof Element);
    // A node added inside one already taken from this batch is part of its size and must not count
    // twice.
    const roots: Element[] = [];
    for (const element of added) {
      if (element.matches(marked)) markedAt = at;
      else if (
        !element.closest(ignored) &&
        !element.matches(skipped) &&
        !roots.some(root => root.contains(element))
      ) {
        roots.push(element);
      }
    }
    growths.push(...roots.map(element => ({ element, at, size: sizeOf(element) })));
  });
  changes.observe(document, { childList: true, subtree: true });

  const paints = new PerformanceObserver(list => {
    const [paint] = list.getEntriesByName('first-contentful-paint');
    if (paint && document.querySelector(marked)) finish(paint.startTime);
  });
  paints.observe({ type: 'paint', buffered: true });

  function decide(): void {
    // The first time found stays; later rounds search only while it is 0, and for the largest only
    // among additions since the last round.
    time ||= markedAt || largest(growths);
    growths = [];
    const { domInteractive, domLoading, loadEventStart } = performance.timing;
    const isKnown = domInteractive > domLoading && loadEventStart > domInteractive && time > 0;
    if (isKnown || retries === 0) finish(time);
    else {
      retries--;
      timer = setTimeout(decide, decisionMs);
    }
  }
  function stop(): void {
    clearTimeout(timer);
    changes.disconnect();
    paints.disconnect();
    growths = [];
  }
  function finish(found: number): void {
    stop();
    done(found);
  }
  return stop;
}

/**
 * An element with 10 descendants, 3 of them ignored, has the size 1 + 10 - 3 = 8.
 */
const sizeOf = (element: Element): number =>
  1 + element.querySelectorAll('*').length - element.querySelectorAll(`${ignored}, ${ignored} *`).length;

function largest(growths: readonly Growth[]): number {
  const seen = growths.filter(({ element }) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return left >= 0 && left < innerWidth && top >= 0 && top < innerHeight && width > 0 && height > 0;
  });
  // On equal size the earlier addition wins; with none in view the answer is 0, which decide takes
  // as not found.
  return seen.reduce((best, each) => (each.size > best.size ? each : best), { at: 0, size: 0 }).at;
}
