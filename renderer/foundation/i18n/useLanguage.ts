import { useSyncExternalStore } from 'react';
import { currentLanguage, onLanguageChanged } from './i18n';

/** A page's root screen takes this as its `key`, so that a change of language draws every text anew. */
export const useLanguage = () => useSyncExternalStore(onLanguageChanged, currentLanguage);
