import { type RefObject, useCallback, useRef } from 'react';

interface SentinelOptions {
  rootMargin?: string;
  threshold?: number;
  /** What scrolls; found by itself when absent. */
  root?: RefObject<Element | null>;
}

/** The nearest ancestor that scrolls up and down. */
function findScrollParent(element: Element): Element | null {
  let parent = element.parentElement;
  while (parent && !/^(auto|scroll)$/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}

/** For the element behind the last row of a list: tells when it comes near, so that the next page can be loaded. */
export function useInfiniteScrollSentinel(onVisible: () => void, options: SentinelOptions = {}) {
  const newest = useRef({ onVisible, options });
  newest.current = { onVisible, options };
  return useCallback((element: Element | null) => {
    if (!element) return;
    const { rootMargin = '200px', threshold = 0.01, root } = newest.current.options;
    const observer = new IntersectionObserver(
      entries => {
        if (entries.some(entry => entry.isIntersecting)) newest.current.onVisible();
      },
      { root: root?.current ?? findScrollParent(element), rootMargin, threshold },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
}
