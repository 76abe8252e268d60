const textFields = 'input:not([type="checkbox"], [type="radio"]), textarea';

/** Whether keys write there. */
export const isTyping = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(textFields));
