import { useEffect, useRef, useState } from 'react';
import { useSearch } from './useSearch';

/** In milliseconds. */
const pause = 300;

/**
 * Searches for a text as soon as its writer pauses. Spread the answer over the field: what an input method is still
 * composing isn't searched for.
 */
export function useSearchWhileTyping(text: string) {
  const { search } = useSearch();
  const [isComposing, setComposing] = useState(false);
  const searched = useRef('');
  const keyword = text.trim();
  useEffect(() => {
    if (!keyword || isComposing || keyword === searched.current) return;
    const timer = setTimeout(() => {
      searched.current = keyword;
      void search.run(keyword);
    }, pause);
    return () => clearTimeout(timer);
  }, [keyword, isComposing, search]);
  return {
    onCompositionStart: () => setComposing(true),
    onCompositionEnd: () => setComposing(false),
  };
}
