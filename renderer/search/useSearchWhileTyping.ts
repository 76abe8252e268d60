import { useEffect, useRef, useState } from 'react';
import { useSearch } from './useSearch';

/** In milliseconds. */
const pause = 300;

/** Searches for a text as soon as its writer pauses, but not for what an input method is still composing. */
export function useSearchWhileTyping(text: string) {
  const { search } = useSearch();
  const [isComposing, setComposing] = useState(false);
  const searched = useRef('');
  const keyword = text.trim();
  useEffect(() => {
    if (!keyword || isComposing) return;
    const timer = setTimeout(() => {
      if (keyword === searched.current) return;
      searched.current = keyword;
      void search.run(keyword);
    }, pause);
    return () => clearTimeout(timer);
  }, [keyword, isComposing, search]);
  return {
    fieldEvents: {
      onCompositionStart: () => setComposing(true),
      onCompositionEnd: () => setComposing(false),
    },
    /** The caller searches for this keyword itself. */
    leaveOut(keyword: string): void {
      searched.current = keyword;
    },
  };
}
