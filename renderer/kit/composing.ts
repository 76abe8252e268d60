import type { KeyboardEvent } from 'react';

/** While an input method composes, Enter picks a word and Escape drops one. Neither is meant for the page. */
export const isComposing = (event: KeyboardEvent): boolean => event.nativeEvent.isComposing;
