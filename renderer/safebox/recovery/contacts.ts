/** Where codes are sent to. */
type ContactKind = 'phone' | 'mail';

const patterns: Record<ContactKind, RegExp> = {
  phone: /^1[3-9]\d{9}$/,
  // No two of its repeats fit the same text: a long one that was pasted must not take seconds.
  mail: /^[a-z0-9]+(?:[._-]+[a-z0-9]+)*@(?:[a-z0-9][a-z0-9-]*[a-z0-9]\.){1,63}[a-z0-9]+$/i,
};

/** Whether codes can be sent to it. */
export const isContact = (kind: ContactKind, text: string): boolean => patterns[kind].test(text.trim());
